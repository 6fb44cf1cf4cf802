import { isAllowedCallVoice } from '#shared/calls/callVoices.ts'
import { callVoiceList, type VoiceGender } from './callVoiceList.ts'

export interface CallVoice {
  id: string
  name: string
  gender: VoiceGender
  /** The address of a short sample. */
  preview: string
}

/** Voices of the speech service itself, of which an account may use some. */
const isServiceVoice = (id: string) => id.startsWith('vesso:')

export const defaultCallVoiceId = 'ICL_zh_male_fengfashaonian_tob'

export const voiceGenderLabels: Record<VoiceGender, string> = {
  male: '男声',
  female: '女声',
  en: '英文',
  unknown: '未分类',
}

const clips = import.meta.glob<string>('./clips/*.mp3', { eager: true, query: '?url', import: 'default' })

/** Every voice that can be listened to before a call. */
export const callVoices: readonly CallVoice[] = callVoiceList.flatMap((voice) => {
  const preview = clips[`./clips/${voice.id.replace(':', '-')}.mp3`]
  return preview ? { ...voice, preview } : []
})

export const findCallVoice = (id: string) => callVoices.find((voice) => voice.id === id)

export function searchCallVoices(query: string, voices = callVoices): readonly CallVoice[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return voices
  return voices.filter(({ id, name }) => `${name}\n${id}`.toLowerCase().includes(wanted))
}

const genders = Object.keys(voiceGenderLabels) as VoiceGender[]

export const groupVoicesByGender = (voices: readonly CallVoice[]) =>
  genders
    .map((gender) => ({ gender, voices: voices.filter((voice) => voice.gender === gender) }))
    .filter(({ voices }) => voices.length > 0)

/** The voices that an account may use, of which the relay opens some with `extraIds`. */
export const openVoices = (voices: readonly CallVoice[], extraIds?: readonly string[]) =>
  voices.filter(({ id }) => !isServiceVoice(id) || isAllowedCallVoice(id, extraIds))

/** Those of them that also see: the service's own, if the relay says so, and the ones in `seed`. */
export const openVideoVoices = (
  voices: readonly CallVoice[],
  seed: readonly string[] = [],
  allowSpeechService = true,
  extraIds?: readonly string[],
) => [
  ...voices.filter(({ id }) => allowSpeechService && isAllowedCallVoice(id, extraIds)),
  ...voices.filter(({ id }) => !isServiceVoice(id) && seed.includes(id)),
]

export const availableCallVoices = (extraIds?: readonly string[]) => openVoices(callVoices, extraIds)

export const availableVideoCallVoices = (
  seed?: readonly string[],
  allowSpeechService?: boolean,
  extraIds?: readonly string[],
) => openVideoVoices(callVoices, seed, allowSpeechService, extraIds)
