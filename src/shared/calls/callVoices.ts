import { callVoiceCatalogue } from './callVoiceCatalogue.ts'

/** The voices of the voice-call service that every account may use. */
export const defaultCallVoiceIds: readonly string[] = [
  '6c3152b1-1d4f-4e49-ade3-09f447712fec',
  '6cc93520-3207-4f7a-bca9-2d560b9c306b',
]

const servicePrefix = 'vesso:'

/** The voices of the catalogue that the list opens, in the catalogue's order. */
export const filterExtraCallVoices = (opened: unknown): string[] =>
  Array.isArray(opened) ? callVoiceCatalogue.map(({ id }) => id).filter((id) => opened.includes(id)) : []

export function isAllowedCallVoice(voiceId: string, extraIds: readonly string[] = []): boolean {
  if (!voiceId.startsWith(servicePrefix)) return false
  const id = voiceId.slice(servicePrefix.length)
  return defaultCallVoiceIds.includes(id) || filterExtraCallVoices(extraIds).includes(id)
}
