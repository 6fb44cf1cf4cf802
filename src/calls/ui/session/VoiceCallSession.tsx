import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'

export interface VoiceCallSessionProps extends VoiceCallDial {
  /** The controller that started the call. */
  ctl: MultiNodeController
  minimized: boolean
  onMinimize: () => void
  onRestore: () => void
  onClose: () => void
}

/** One call from dialling to hanging up. */
export function VoiceCallSession(props: VoiceCallSessionProps) {
  void props
  return null
}
