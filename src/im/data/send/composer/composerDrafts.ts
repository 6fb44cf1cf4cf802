import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { definedFields } from '#shared/definedFields.ts'
import { type ImQuote, readQuote } from '#shared/im/quotes.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { parseUrl } from '#shared/text/links.ts'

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
/** All regions of the official relay have the same conversations, and so the same drafts. */
const officialRelay = 'tovra-official-im-v1'
const legacyPrefix = 'tovra.im.draft.'
const legacyKey = ({ account, conversation }: DraftScope) => `${legacyPrefix}${account}.${conversation}`

function relayPart(address: string): string | undefined {
  const url = parseUrl(wsToHttpUrl(address))
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  if (url.username || url.password || url.search || url.hash) return undefined
  return url.href.replace(/\/+$/, '')
}

const officialRelays = new Set(relayNodes.map(({ ws }) => relayPart(ws)))

/** Equal for relays with the same conversations; nothing for an address that names none. */
export function messagingRelayOf(address: string): string | undefined {
  const part = relayPart(address)
  return part && officialRelays.has(part) ? officialRelay : part
}

/** Where a draft is kept; nowhere for a relay whose address names none. */
export function composerDraftKey({ account, conversation, relay }: DraftScope): string | undefined {
  const scope = messagingRelayOf(relay)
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

/** An empty one leaves nothing behind. */
export function saveComposerDraft(store: KeyValueStore, scope: DraftScope, draft: ComposerDraft) {
  const key = composerDraftKey(scope)
  if (!key) return
  const { files, id, quote = null, text } = draft
  const isEmpty = !text && !quote && !files.length
  const isKept =
    isEmpty || store.set(key, JSON.stringify({ version: 2, text, quote, ...(files.length && { files }), id }))
  if (isEmpty) store.remove(key)
  if (isKept) store.remove(legacyKey(scope))
}

/** The files of all drafts on this phone. */
export const draftFileKeys = (store: KeyValueStore) =>
  store.keys().flatMap((key) => (key.startsWith(prefix) ? readComposerDraft(store.get(key) ?? '').files : []))

/** Deletes what an account has written in chats and not sent. */
export function forgetChatDrafts({ username }: { username: string }, store: KeyValueStore = keyValue) {
  const own = [`${prefix}[${JSON.stringify(username)},`, `${legacyPrefix}${username}.`]
  for (const key of store.keys()) if (own.some((start) => key.startsWith(start))) store.remove(key)
}
