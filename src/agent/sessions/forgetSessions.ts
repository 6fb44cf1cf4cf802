import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { transcriptWindowCache } from '../mirror/TranscriptCache.ts'
import { forgetSessionLists } from './list/HostSessions.ts'
import { groupKeyPrefixes } from './rows/OpenGroups.ts'

/** Drops what was last drawn of sessions and their lists. */
export function forgetSessionCopies() {
  forgetSessionLists()
  transcriptWindowCache.clear()
}

/** Forgets which project groups an account has opened and pinned. */
export function forgetProjectGroups({ account }: { account: string }, store: KeyValueStore = keyValue) {
  const isOwn = (key: string) => groupKeyPrefixes.some((prefix) => key.startsWith(`${prefix}${account}|`))
  for (const key of store.keys().filter(isOwn)) store.remove(key)
}
