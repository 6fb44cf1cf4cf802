import { aiConsentAccepted, ensureAiConsent } from '#account/consent/aiConsent.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import type { VoiceCallDial } from './VoiceCallDial.ts'
import { storeCallVoice } from './voices/storedVoice.ts'

interface View {
  dial?: VoiceCallDial | undefined
  minimized: boolean
}

/** The one call that a controller can have, from its start to its end. */
export class CurrentCall extends Store<View> {
  constructor(readonly ctl: MultiNodeController) {
    super({ minimized: false })
  }

  start = async (dial: VoiceCallDial) => {
    if (!(await mayUseAi())) return
    if (!this.snapshot().dial) {
      this.change({ dial: { ...dial, history: dial.history.map((turn) => ({ ...turn })) } })
      storeCallVoice(dial.voiceId, dial.video)
    }
    this.restore()
  }

  minimize = () => this.change({ minimized: true })
  restore = () => this.change({ minimized: false })
  close = () => this.change({ dial: undefined, minimized: false })
}

async function mayUseAi() {
  try {
    return aiConsentAccepted() || (await ensureAiConsent())
  } catch (error) {
    console.warn(`[ai-consent] ${error instanceof Error ? error.message : error}`)
    return false
  }
}
