import { onceInSight } from '#platform/appLifecycle.ts'
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'

interface ConversationNoticesView {
  /** A line above the composer, translated; it stays until another takes its place. */
  composer?: string
  /** What goes on before a message can leave, translated. */
  progress?: string
  /** A short note above the composer, translated; it goes by itself or at a tap. */
  screen?: string
  /** What is wrong with the conversation's runs, not yet translated; it goes with the next one or at a tap. */
  run?: string
  /** What is wrong is only that the computer can't be reached: it ends by itself. */
  isPassing?: boolean
}

const shortNoteMs = 4000

/** What the conversation has to say to its reader. */
export class ConversationNotices extends Store<ConversationNoticesView> {
  #cancel = () => {}
  /** How long the present note stays once somebody looks. */
  #unseenMs: number | undefined
  readonly #tellLate = lateWord()

  constructor(
    private readonly clock: Clock,
    private readonly isInSight = () => true,
  ) {
    super({})
  }

  composer(text?: string) {
    this.change({ composer: text })
  }

  progress(text?: string) {
    this.change({ progress: text })
  }

  /** Without a finite time the note stays until the next one. Its time begins once it is in sight. */
  screen(text: string | undefined, ms = shortNoteMs) {
    this.#cancel()
    this.change({ screen: text })
    this.#unseenMs = text && Number.isFinite(ms) ? ms : undefined
    if (this.isInSight()) this.seen()
  }

  /** The conversation is in sight, though the phone may be put away. */
  seen() {
    const ms = this.#unseenMs
    if (ms === undefined) return
    this.#unseenMs = undefined
    this.#cancel = onceInSight(() => this.clock.after(ms, () => this.screen(undefined)))
  }

  /** Why something that the user wanted wasn't done: who looks elsewhere by then hears it, too. */
  failed(text: string, ms?: number) {
    const isInSight = this.isInSight()
    this.screen(isInSight ? text : undefined, ms)
    if (!isInSight) this.#tellLate(text)
  }

  run(text?: string, { isPassing = false } = {}) {
    this.change({ run: text, isPassing: (text && isPassing) || undefined })
  }

  /** The computer is within reach again. */
  passed() {
    if (this.snapshot().isPassing) this.run()
  }

  dispose() {
    this.#cancel()
  }
}
