import type { CallLog } from './callLog.ts'
import { type ToneReading, waitingToneStep } from './waitingToneStep.ts'

interface Tone {
  start(): void
  stop(): void
}

/** Lets the user hear that somebody is at work, once it has been quiet for a moment. */
export class WaitingTone {
  #quietSince: number | undefined
  #isOn = false

  constructor(
    private readonly tone: Tone,
    private readonly read: () => ToneReading,
    private readonly trace: CallLog['trace'],
  ) {}

  look() {
    const reading = this.read()
    const { action, quietSince } = waitingToneStep(reading, this.#quietSince)
    this.#quietSince = quietSince
    const { open, isUserSpeaking } = reading
    if (action === 'start' && !this.#isOn) {
      this.#isOn = true
      this.tone.start()
      this.trace('tone.start', { open })
    } else if (action === 'stop' && this.#isOn) this.#stop({ user: Number(isUserSpeaking), open })
  }

  /** The call has got into another state: the moment begins anew. */
  reset() {
    this.#quietSince = undefined
    if (this.#isOn) this.#stop({ reason: 'state' })
  }

  #stop(why: Parameters<CallLog['trace']>[1]) {
    this.#isOn = false
    this.tone.stop()
    this.trace('tone.stop', why)
  }
}
