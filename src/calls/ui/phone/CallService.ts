/*
 * Runs the phone's background service for one call and watches that it stays up. It starts once
 * the microphone is open and the call is connected, in whichever order these come. Failures end up
 * in `note` and are announced through `changed`; they don't end the call.
 */
import { tr } from '#i18n/locale.ts'
import { codeOf, type PartOfPhone, withReason } from './callPhone.ts'

const heartbeatMs = 15_000

/** Keeps the microphone of a call while another app is in front. */
export class CallService {
  note = ''
  #liveSince: number | undefined
  #hasMicrophone = false
  #hasStarted = false
  #stopHeartbeat = () => {}

  constructor(
    private readonly part: PartOfPhone,
    private readonly peer: string,
  ) {}

  microphoneOpen() {
    this.#hasMicrophone = true
    return this.#start()
  }

  /** Both sides can talk. */
  connected() {
    // Keeps the first moment if this is called again.
    this.#liveSince ??= this.part.clock.now()
    return this.#start()
  }

  end() {
    this.#stopHeartbeat()
    const { phone } = this.part
    if (phone && this.#hasMicrophone) void this.#stop(phone)
  }

  async #start() {
    const { clock, phone, trace } = this.part
    if (!phone || this.#hasStarted || !this.#hasMicrophone || this.#liveSince === undefined) return
    // Set before the await, so that a second trigger meanwhile can't start the service twice.
    this.#hasStarted = true
    const result = await phone.startService(this.peer, this.#liveSince)
    if (!result) return
    const { started, microphone, notification, error } = result
    trace('bg.service', {
      started: Number(started),
      mic: Number(microphone),
      notif: Number(notification),
      code: codeOf(error),
    })
    // After a hang-up during the start, `end` has already run, and a heartbeat begun now would
    // have nobody to stop it.
    if (!this.part.isLive()) return
    if (!started) return this.#tell('后台通话没能开启，切到别的应用时对方会听不到你', error)
    if (!microphone) this.#tell('后台麦克风没能保住，切到别的应用时对方会听不到你', error)
    this.#stopHeartbeat = clock.every(heartbeatMs, () => void this.#look())
  }

  async #look() {
    const beat = await this.part.phone?.heartbeat()
    // No answer isn't taken as a loss; the next beat asks again.
    if (!beat || beat.running || !this.part.isLive()) return
    this.#stopHeartbeat()
    this.part.trace('bg.service.lost', { code: codeOf(beat.error) })
    this.#tell('后台通话保护已被系统停止，切到别的应用时对方可能听不到你')
  }

  async #stop(phone: NonNullable<PartOfPhone['phone']>) {
    const result = await phone.stopService('hangup')
    this.part.trace('bg.stop', { was: Number(result?.stopped === true), code: codeOf(result?.error) })
  }

  #tell(text: string, reason?: string) {
    this.note = withReason(tr(text), reason)
    this.part.changed()
  }
}
