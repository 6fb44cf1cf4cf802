import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { type AssistantMessage, assistantMessagesKept, sanitizeAssistantMessage } from './messages.ts'

/** What lies on the phone of a conversation with the assistant. */
export interface KeptThread {
  messages: readonly AssistantMessage[]
  draft: string
  updatedAt: number
  /** How often it was cleared: what was said before the last time stays gone, whoever still has it. */
  clears?: number
}

const assistantThreadsKeyPrefix = 'tovra.wbAssistant.threads.v1.'
/** Far more than can be asked at once: whoever has pasted too much shortens it themselves. */
const assistantDraftMaxChars = 20_000
const assistantScopesKept = 24
/** Two bytes for each UTF-16 unit. */
const assistantStoreBudget = 262_144

const accountKey = (account: string) => account.trim().toLowerCase()
const assistantThreadsKey = (account: string) => assistantThreadsKeyPrefix + accountKey(account)

/** One conversation for each account, group and space; the default space has an empty id. */
export const assistantScopeKey = (conv: string, workbenchId: string, account: string) =>
  JSON.stringify([accountKey(account), conv, workbenchId.trim()])

function readThread(value: unknown): KeptThread | undefined {
  if (!isRecord(value)) return undefined
  const messages = readRows(value.messages, sanitizeAssistantMessage).slice(-assistantMessagesKept)
  const draft = typeof value.draft === 'string' ? cutToUnits(value.draft, assistantDraftMaxChars) : ''
  const clears = finiteNumber(value.clears) ?? 0
  return messages.length > 0 || draft || clears > 0
    ? { messages, draft, updatedAt: finiteNumber(value.updatedAt) ?? 0, ...(clears > 0 && { clears }) }
    : undefined
}

export function parseAssistantThreadsStore(text = ''): Map<string, KeptThread> {
  const stored = parseJson(text)
  if (!isRecord(stored) || stored.v !== 1 || !isRecord(stored.scopes)) return new Map()
  return new Map(
    Object.entries(stored.scopes).flatMap(([scope, value]): [string, KeptThread][] => {
      const thread = readThread(value)
      return thread ? [[scope, thread]] : []
    }),
  )
}

/** The conversations of an account as other windows of the app and the next start find them. */
export class KeptThreads {
  readonly key: string

  constructor(
    private readonly store: KeyValueStore,
    account: string,
  ) {
    this.key = assistantThreadsKey(account)
  }

  read = (scope: string) => parseAssistantThreadsStore(this.store.get(this.key)).get(scope)

  /** An empty one is dropped. Where room is short, the conversations that rested longest go. */
  write(scope: string, thread: KeptThread) {
    const others = parseAssistantThreadsStore(this.store.get(this.key))
    others.delete(scope)
    const own = readThread(thread)
    const rows = [...others].sort(([, one], [, other]) => other.updatedAt - one.updatedAt)
    if (own) rows.unshift([scope, own])
    if (rows.length === 0) return this.store.remove(this.key)
    for (let count = Math.min(rows.length, assistantScopesKept); count > 0; count--) {
      const text = JSON.stringify({ v: 1, scopes: Object.fromEntries(rows.slice(0, count)) })
      const fits = count === 1 || 2 * text.length <= assistantStoreBudget
      if (fits && this.store.set(this.key, text)) return
    }
  }
}

/** Deletes what an account has talked about with the workbenches' assistant. */
export function forgetAssistantThreads({ username }: { username: string }, store: KeyValueStore = keyValue) {
  store.remove(assistantThreadsKey(username))
  // An older version kept those of all accounts together.
  store.remove(assistantThreadsKeyPrefix.slice(0, -1))
}
