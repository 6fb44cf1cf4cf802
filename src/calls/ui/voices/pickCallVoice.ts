import { keyValue } from '#platform/keyValue.ts'
import { type CallVoice, callVoices, defaultCallVoiceId, openVideoVoices, openVoices } from './callVoices.ts'
import { lastCallVoice } from './storedVoice.ts'

const has = (voices: readonly CallVoice[], id: string | undefined): id is string =>
  voices.some((voice) => voice.id === id)

/** The voice of the last call, as long as it may be used. */
function storedCallVoice(voices: readonly CallVoice[], store = keyValue) {
  const stored = lastCallVoice('voice', store)
  return has(voices, stored) ? stored : defaultCallVoiceId
}

/** The wanted voice if the account may use it, else the one used last; for a video call there may be none. */
export function pickCallVoice(
  voices: readonly CallVoice[],
  video: boolean,
  seed?: readonly string[],
  allowSpeechService?: boolean,
  extraIds?: readonly string[],
  requested?: string,
  store = keyValue,
): string {
  const open = openVoices(voices, extraIds)
  const fallback = storedCallVoice(open, store)
  if (!video) return has(open, requested) ? requested : fallback
  const seeing = openVideoVoices(voices, seed, allowSpeechService, extraIds)
  const wishes = [requested, lastCallVoice('video', store), fallback]
  return wishes.find((id) => has(seeing, id)) ?? seeing[0]?.id ?? ''
}

export const pickCatalogueVoice = (
  video = false,
  seed?: readonly string[],
  allowSpeechService?: boolean,
  extraIds?: readonly string[],
  requested?: string,
) => pickCallVoice(callVoices, video, seed, allowSpeechService, extraIds, requested)
