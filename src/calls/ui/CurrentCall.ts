import { aiConsentAccepted, ensureAiConsent } from '#account/consent/aiConsent.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { VoiceCallDial } from './VoiceCallDial.ts'
import { storeCallVoice } from './voices/storedVoice.ts'

/** The one call that a controller can have, from its start to its end. */
export class CurrentCall extends Store<{ minimized: boolean }> {
  readonly call = new Over<VoiceCallDial>()
  /** The one that still shows has ended. */
  #isOver = false

  constructor(readonly ctl: MultiNodeController) {
    super({ minimized: false })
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
}

async function mayUseAi() {
  try {
    return aiConsentAccepted() || (await ensureAiConsent())
  } catch (error) {
    console.warn(`[ai-consent] ${error instanceof Error ? error.message : error}`)
    return false
  }
}
