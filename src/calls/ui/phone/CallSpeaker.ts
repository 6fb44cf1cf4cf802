/*
 * Decides whether a call is heard aloud, and turns that into a button state and a note. A stored
 * preference counts until a route is known; the route then overrules it. Toggling before the
 * microphone opens only stores the choice, which `microphoneOpen` sends on. Answers to requests
 * and unasked route changes both end in `#tell`, which sets route and note before announcing the
 * change.
 */
import { tr } from '#i18n/locale.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { CallRoute, CallRouteChange, SpeakerResult } from '#platform/plugins/backgroundService.ts'
import { errorMessage } from '#relay/errors.ts'
import { codeOf, type PartOfPhone, withReason } from './callPhone.ts'

const preferenceKey = 'tovra.call.speaker'

/** How the speaker's button looks; its texts come untranslated. */
export interface SpeakerView {
  isOn: boolean
  label: string
  action: string
  hint?: string
  /** The phone is held to the head, so whatever lies on the screen is touched. */
  isAtEar?: true
}

const hints: Partial<Record<CallRoute, string>> = { bluetooth: '蓝牙耳机', headset: '耳机' }

const failures: Partial<Record<CallRoute, string>> = {
  bluetooth: '没能切到蓝牙耳机',
  headset: '没能切到耳机',
  speaker: '没能切到免提',
  earpiece: '没能切到听筒',
}

/** Where a call is heard: as the user wishes, until the phone sends it elsewhere. */
export class CallSpeaker {
  note = ''
  /** Where the sound really goes, once the phone has said so. */
  #route: CallRoute | undefined
  /**
   * Set by a toggle that came too early for the phone, so that `microphoneOpen` can pass the
   * preference on as chosen.
   */
  #isChosen = false
  #hasMicrophone = false
  /**
   * Numbers the requests: an answer whose number is no longer the latest is logged but changes
   * nothing.
   */
  #wishes = 0
  #unlisten: Promise<() => void> | undefined

  constructor(
    private readonly part: PartOfPhone,
    private readonly store: KeyValueStore,
  ) {}

  view(): SpeakerView {
    if (this.#isOn()) return { isOn: true, label: '免提', action: '切到听筒' }
    const hint = this.#route && hints[this.#route]
    if (hint) return { isOn: false, label: '免提', action: '切到免提', hint }
    return { isOn: false, label: '听筒', action: '切到免提', ...(this.part.phone && { isAtEar: true }) }
  }

  toggle() {
    const on = !this.#isOn()
    this.store.set(preferenceKey, on ? 'on' : 'off')
    // Forgetting the route makes `#isOn` read the preference just stored, so the button flips
    // before the phone answers.
    this.#route = undefined
    this.part.changed()
    if (this.#hasMicrophone) return this.#apply('toggle', on, true)
    this.#isChosen = true
    if (this.part.phone) this.part.trace('route', { why: 'toggle', on: Number(on), code: 'before-mic' })
  }

  /** From now on the phone has a call whose sound it can lead. */
  microphoneOpen() {
    this.#hasMicrophone = true
    const { phone, trace } = this.part
    if (!phone) return
    // A failed registration becomes a no-op, so the sound is still led and `end` has something to
    // call.
    this.#unlisten = phone.onRoute(this.#routed).catch((error: unknown) => {
      trace('route.listen', { applied: 0, code: codeOf(errorMessage(error)) })
      return () => {}
    })
    return this.#apply(this.#isChosen ? 'start-chosen' : 'start', this.#prefersSpeaker(), this.#isChosen)
  }

  end() {
    // Waiting for the promise also removes a listener whose registration finishes after the call's
    // end.
    void this.#unlisten?.then((unlisten) => unlisten())
  }

  #prefersSpeaker = () => this.store.get(preferenceKey) !== 'off'
  #isOn = () => (this.#route ? this.#route === 'speaker' : this.#prefersSpeaker())

  async #apply(why: string, on: boolean, isChosen: boolean) {
    const wish = ++this.#wishes
    const result = await this.part.phone?.setSpeaker(on, isChosen)
    if (!result) return
    const { route, applied, want, error } = result
    this.part.trace('route', {
      why,
      on: Number(on),
      route,
      applied: Number(applied),
      want: want === route ? undefined : want,
      code: codeOf(error),
    })
    if (!this.part.isLive() || wish !== this.#wishes) return
    // A refusal that names no wanted route leaves the route unknown, and the button returns to the
    // preference. With `applied` false, `want` bluetooth and `route` earpiece, it shows the
    // earpiece and notes the failed switch to bluetooth.
    this.#tell(applied || want ? route : undefined, applied ? '' : failureOf(result, on))
  }

  #routed = ({ why, on, route, want }: CallRouteChange) => {
    this.part.trace('route', { why: 'native', cause: codeOf(why), on: Number(on), route, want })
    if (this.part.isLive()) this.#tell(route, want ? tr(failures[want] ?? '') : '')
  }

  #tell(route: CallRoute | undefined, note: string) {
    this.#route = route === 'none' ? undefined : route
    this.note = note
    this.part.changed()
  }
}

/**
 * Without a `want`, 'none' has no text of its own, so the direction asked for picks the speaker's
 * or the earpiece's failure.
 */
const failureOf = ({ want = 'none', error }: SpeakerResult, on: boolean) =>
  withReason(tr(failures[want] ?? failures[on ? 'speaker' : 'earpiece']!), error)
