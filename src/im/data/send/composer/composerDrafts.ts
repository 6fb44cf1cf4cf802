import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { relayServiceOf } from '#relay/http/relayService.ts'
import { definedFields } from '#shared/definedFields.ts'
import { type ImQuote, readQuote } from '#shared/im/quotes.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** What somebody has written in a conversation and not sent. */
export interface ComposerDraft {
  text: string
  quote?: ImQuote
  /** The keys of the files that go along. */
  files: readonly string[]
  /** Of the message that the text becomes. */
  id?: string
}

export interface DraftScope {
  account: string
  relay: string
  conversation: string
}

export const emptyComposerDraft: ComposerDraft = { text: '', files: [] }

const prefix = 'tovra.im.composer.v2.'
/** Stands for the relay until it is known. Drafts lie under it, so it never changes. */
export const unresolvedPrivateNodeUrl = 'https://unknown-relay.invalid'
const legacyPrefix = 'tovra.im.draft.'
const legacyKey = ({ account, conversation }: DraftScope) => `${legacyPrefix}${account}.${conversation}`

/** Where a draft is kept; nowhere for a relay whose address names none. */
export function composerDraftKey({ account, conversation, relay }: DraftScope): string | undefined {
  const scope = relayServiceOf(relay)
  if (!account || !conversation || !scope) return undefined
  return prefix + JSON.stringify([account, scope, conversation])
}

function readComposerDraft(stored: string): ComposerDraft {
  const draft = parseJson(stored)
  if (!isRecord(draft) || draft.version !== 2 || typeof draft.text !== 'string') return emptyComposerDraft
  const files = Array.isArray(draft.files) ? draft.files.filter((key) => typeof key === 'string') : []
  return definedFields({ text: draft.text, quote: readQuote(draft.quote), files, id: filledText(draft.id) })
}

export function loadComposerDraft(store: KeyValueStore, scope: DraftScope): ComposerDraft {
  const key = composerDraftKey(scope)
  const stored = key && store.get(key)
  if (!key || stored) return stored ? readComposerDraft(stored) : emptyComposerDraft
  const text = store.get(legacyKey(scope))
  if (!text) return emptyComposerDraft
  const draft = { ...emptyComposerDraft, text }
  saveComposerDraft(store, scope, draft)
  return draft
}

/** An empty one leaves nothing behind. False when the phone has no room for it. */
export function saveComposerDraft(store: KeyValueStore, scope: DraftScope, draft: ComposerDraft): boolean {
  const key = composerDraftKey(scope)
  if (!key) return true
  const { files, id, quote = null, text } = draft
  const isEmpty = !text && !quote && !files.length
  const isKept =
    isEmpty || store.set(key, JSON.stringify({ version: 2, text, quote, ...(files.length && { files }), id }))
  if (isEmpty) store.remove(key)
  if (isKept) store.remove(legacyKey(scope))
  return isKept
}

/** The files of all drafts on this phone. */
export const draftFileKeys = (store: KeyValueStore) =>
  store.keys().flatMap((key) => (key.startsWith(prefix) ? readComposerDraft(store.get(key) ?? '').files : []))

/** Deletes what an account has written in chats and not sent. */
export function forgetChatDrafts({ username }: { username: string }, store: KeyValueStore = keyValue) {
  const own = [`${prefix}[${JSON.stringify(username)},`, `${legacyPrefix}${username}.`]
  for (const key of store.keys()) if (own.some((start) => key.startsWith(start))) store.remove(key)
}
