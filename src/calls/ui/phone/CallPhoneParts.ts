import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { isAndroid, isIos } from '#platform/native.ts'
import * as service from '#platform/plugins/backgroundService.ts'
import { Store } from '#shared/Store.ts'
import { CallService } from './CallService.ts'
import { CallSpeaker, type SpeakerView } from './CallSpeaker.ts'
import type { CallPhone, PartOfPhone } from './callPhone.ts'
import { OverlayOffer } from './OverlayOffer.ts'

export interface CallPhoneView {
  /** The button that chooses between speaker and earpiece; iPhones have their own. */
  speaker?: SpeakerView | undefined
  /** The minimised call offers to float over other apps. */
  offersOverlay: boolean
  /** What the phone couldn't do, translated; empty when all is well. */
  note: string
}

const android: CallPhone = {
  setSpeaker: service.setCallSpeaker,
  onRoute: service.onCallRoute,
  startService: service.startCallService,
  heartbeat: service.callServiceHeartbeat,
  stopService: service.stopCallService,
  canDrawOverlays: service.canDrawOverlays,
  openOverlaySettings: service.openOverlaySettings,
}

interface Options {
  /** Who is called, as the phone's notification says it. */
  peer: string
  trace: PartOfPhone['trace']
  clock?: Clock
  store?: typeof keyValue
  phone?: CallPhone | undefined
  hasSpeakerButton?: boolean
  /** Calls back each time the app comes to the front or leaves it. */
  onActiveChange?: typeof onAppActiveChange
}

/** What an Android phone does for one call. None of it ever ends the call: what fails is only told. */
export class CallPhoneParts extends Store<CallPhoneView> {
  readonly #speaker: CallSpeaker | undefined
  readonly #service: CallService
  readonly #overlay: OverlayOffer
  readonly #unfollow: () => void
  #isLive = true

  constructor({
    peer,
    trace,
    clock = systemClock,
    store = keyValue,
    phone = isAndroid ? android : undefined,
    hasSpeakerButton = !isIos,
    onActiveChange = onAppActiveChange,
  }: Options) {
    super({ offersOverlay: false, note: '' })
    const part: PartOfPhone = {
      phone,
      clock,
      trace,
      isLive: () => this.#isLive,
      changed: () => this.#publish(),
    }
    if (hasSpeakerButton) this.#speaker = new CallSpeaker(part, store)
    this.#service = new CallService(part, peer)
    this.#overlay = new OverlayOffer(part, store)
    this.#unfollow = onActiveChange((isActive) => isActive && void this.#overlay.seen())
    this.#publish()
  }

  microphoneOpen() {
    void this.#speaker?.microphoneOpen()
    void this.#service.microphoneOpen()
  }

  /** The call has left "connecting". */
  connected = () => void this.#service.connected()

  toggleSpeaker = () => void this.#speaker?.toggle()

  minimized = () => void this.#overlay.minimized()
  restored = () => this.#overlay.restored()
  openOverlaySettings = () => void this.#overlay.openSettings()
  snoozeOverlay = () => this.#overlay.later()

  hangUp() {
    if (!this.#isLive) return
    this.#isLive = false
    this.#unfollow()
    this.#speaker?.end()
    this.#service.end()
    this.#overlay.end()
  }

  #publish() {
    const speaker = this.#speaker?.view()
    const before = this.snapshot().speaker
    const isSame = JSON.stringify(speaker) === JSON.stringify(before)
    const notes = [this.#speaker?.note, this.#service.note, this.#overlay.note]
    this.change({
      speaker: isSame ? before : speaker,
      offersOverlay: this.#overlay.isShown,
      note: notes.filter(Boolean).join(' · '),
    })
  }
}
