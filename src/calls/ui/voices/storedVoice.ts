/*
 * Remembers one voice id for voice calls and another for video calls, so neither replaces the
 * other.
 */
import { keyValue } from '#platform/keyValue.ts'

const keys = { voice: 'pemberlo.voiceCall.voice', video: 'pemberlo.voiceCall.videoVoice' } as const

/** The voice that somebody last called with. */
export const lastCallVoice = (kind: keyof typeof keys, store = keyValue) => store.get(keys[kind])

export function storeCallVoice(id: string, video = false, store = keyValue) {
  // An empty id, as picked when no voice sees, leaves the last one in place.
  if (id) store.set(keys[video ? 'video' : 'voice'], id)
}
