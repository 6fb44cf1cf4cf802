import { tr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import { pickCatalogueVoice } from '../voices/pickCallVoice.ts'

type VoiceSettings = Pick<MultiNodeController, 'seedVideoVoices' | 'vessoExtraVoices' | 'voiceCallVideo'>

/** The voice that the account may use for this call now; the wanted one if it is allowed. */
export function voiceOfCall(
  { seedVideoVoices, vessoExtraVoices, voiceCallVideo }: VoiceSettings,
  { video = false, voiceId }: Pick<VoiceCallDial, 'video' | 'voiceId'>,
): string {
  const voice = pickCatalogueVoice(video, seedVideoVoices, voiceCallVideo, vessoExtraVoices, voiceId)
  if (!voice) throw new Error(tr('未找到视频通话音色'))
  return voice
}
