import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { aiConsentAccepted, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { VoiceCallDial } from './VoiceCallDial.ts'
import { storeCallVoice } from './voices/storedVoice.ts'

/** The one call that a controller can have, from its start to its end. */
export class CurrentCall extends Store<{ minimized: boolean; isAsked: boolean }> {
  readonly call = new Over<VoiceCallDial>()
  /** The one that still shows has ended. */
  #isOver = false
  #isAtEar = false

  constructor(readonly ctl: MultiNodeController) {
    super({ minimized: false, isAsked: false })
  }

  start = async (dial: VoiceCallDial) => {
    if (!(await mayUseAi())) return
    if (!this.call.snapshot().now || this.#isOver) {
      this.#isOver = false
      this.call.open({ ...dial, history: dial.history.map((turn) => ({ ...turn })) })
      storeCallVoice(dial.voiceId, dial.video)
    }
    this.restore()
  }

  /** Makes room. What is over can't be made small, and has nothing more to say. */
  minimize = () => (this.#isOver ? this.call.clear() : this.change({ minimized: true }))
  restore = () => this.change({ minimized: false })
  ended = () => {
    this.#isOver = true
  }

  heardAtEar = (isAtEar: boolean) => {
    this.#isAtEar = isAtEar
  }

  /** The call's own task waits for an answer, under its screen; what this returns ends that. */
  asks = (isNew: boolean) => {
    // A cheek would answer.
    if (isNew && !this.#isAtEar) this.minimize()
    this.change({ isAsked: true })
    return () => this.change({ isAsked: false })
  }
}

async function mayUseAi() {
  try {
    return aiConsentAccepted() || (await ensureAiConsent())
  } catch (error) {
    console.warn(`[ai-consent] ${error instanceof Error ? error.message : error}`)
    return false
  }
}
