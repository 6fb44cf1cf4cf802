import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import type { PostDraft } from '../queue/PostQueue.ts'
import { normalizeAudience, readVisibility } from '../records/audience.ts'

const keyOf = (account: string) => `tovra.moments.draft.${account}`

/** What was written of a post before the app was started anew. Its photos are gone. */
export function readKeptDraft(account: string, store: KeyValueStore): PostDraft {
  const kept = parseJson(store.get(keyOf(account)) ?? '')
  const { audience, text, visibility } = isRecord(kept) ? kept : {}
  return {
    text: typeof text === 'string' ? text : '',
    picks: [],
    visibility: readVisibility(visibility),
    audience: normalizeAudience(audience),
  }
}

export function keepDraft(account: string, { audience, text, visibility }: PostDraft, store: KeyValueStore) {
  if (text) store.set(keyOf(account), JSON.stringify({ text, visibility, audience }))
  else forgetPostDraft(account, store)
}

export const forgetPostDraft = (account: string, store: KeyValueStore = keyValue) =>
  store.remove(keyOf(account))
