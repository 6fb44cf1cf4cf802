import { callVoiceCatalogue } from '#shared/calls/callVoiceCatalogue.ts'
import { defaultCallVoiceIds } from '#shared/calls/callVoices.ts'
import { standardCallVoices } from '#shared/calls/standardVoices.ts'

export type VoiceGender = 'male' | 'female' | 'en' | 'unknown'

/** What the id of a standard voice says. */
function voiceGender(id: string): VoiceGender {
  if (id.startsWith('en_')) return 'en'
  if (id.includes('_female_')) return 'female'
  return id.includes('_male_') ? 'male' : 'unknown'
}

const [openFemale, openMale] = defaultCallVoiceIds

/** Every voice there is, in the order in which they are offered. */
export const callVoiceList: readonly { id: string; name: string; gender: VoiceGender }[] = [
  ...standardCallVoices.map((voice) => ({ ...voice, gender: voiceGender(voice.id) })),
  { id: `vesso:${openFemale}`, name: '知棠', gender: 'female' },
  { id: `vesso:${openMale}`, name: '怀远', gender: 'male' },
  ...callVoiceCatalogue.map((voice) => ({ ...voice, id: `vesso:${voice.id}` })),
]
