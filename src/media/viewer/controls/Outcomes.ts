import { onceInSight } from '#platform/appLifecycle.ts'
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { errorMessageOf, isShareCancelled } from '#ui/texts/share.ts'

const shownFor = 2500

interface View {
  saving: boolean
  sharing: boolean
  /** How it went, for a moment in which the phone is looked at. */
  note: string
}

/** Saving and sharing what a viewer shows, each once at a time. */
export class Outcomes extends Store<View> {
  #hush = () => {}
  #isSeen = false

  constructor(
    private readonly clock: Clock,
    /** Tells it wherever the user is once the viewer has closed: a long video may still be on its way. */
    private readonly sayElsewhere: (text: string) => void,
  ) {
    super({ saving: false, sharing: false, note: '' })
  }

  protected override whileHeard() {
    this.#isSeen = true
    return () => {
      this.#isSeen = false
    }
  }

  /** The work answers what to tell the user. Whatever the user called off stays without a word. */
  async run(what: 'saving' | 'sharing', work: () => Promise<string | undefined>, failed: string) {
    if (this.snapshot()[what]) return
    this.change({ [what]: true })
    try {
      this.#tell(await work())
    } catch (failure) {
      if (!isShareCancelled(failure)) this.#tell(failed + errorMessageOf(failure))
    } finally {
      this.change({ [what]: false })
    }
  }

  close = () => this.#hush()

  #tell(note = '') {
    if (note && !this.#isSeen) return this.sayElsewhere(note)
    this.#hush()
    this.change({ note })
    this.#hush = onceInSight(() => this.clock.after(shownFor, () => this.change({ note: '' })))
  }
}
