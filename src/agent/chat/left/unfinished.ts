import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import type { ConversationPlace } from '../ConversationBinding.ts'

export interface LeftConversation extends ConversationPlace {
  /** The working folder of a session that the computer doesn't know yet. */
  initialCwd?: string
  /** The user stopped the assistant: nothing begins by itself. */
  isHeld?: boolean
  /** The window that shows it; none once it was left. */
  window?: string
}

export const unfinishedKey = (account: string) => `tovra.chat.unfinished.${encodeURIComponent(account)}`

export const isSamePlace = (one: ConversationPlace, other: ConversationPlace) =>
  one.id === other.id && one.host === other.host && (one.world ?? 'code') === (other.world ?? 'code')

/** The account's conversations in which the computer has yet to hear something that the user wrote or ordered. */
export const unfinishedConversations = (store: KeyValueStore, account: string) =>
  readRows(parseJson(store.get(unfinishedKey(account)) ?? ''), readPlace)

export const unfinishedAt = (store: KeyValueStore, account: string, place: ConversationPlace) =>
  unfinishedConversations(store, account).find((other) => isSamePlace(other, place))

/** Whether a computer has yet to hear something in any of them. */
export const isComputerAwaited = (store: KeyValueStore, account: string, device: string) =>
  unfinishedConversations(store, account).some(({ host }) => host === device)

export function noteUnfinished(
  store: KeyValueStore,
  account: string,
  place: LeftConversation,
  isUnfinished: boolean,
) {
  const others = unfinishedConversations(store, account).filter((other) => !isSamePlace(other, place))
  const places = isUnfinished ? [...others, place] : others
  if (places.length > 0) store.set(unfinishedKey(account), JSON.stringify(places))
  else store.remove(unfinishedKey(account))
}

function readPlace(value: unknown): LeftConversation | undefined {
  if (!isRecord(value)) return undefined
  const { id: session, host: device, initialCwd: folder, window: name } = value
  const [id, host, initialCwd, window] = [session, device, folder, name].map(filledText)
  if (!id || !host) return undefined
  return {
    id,
    host,
    world: value.world === 'workspace' ? 'workspace' : 'code',
    ...(value.isNew === true && { isNew: true }),
    ...(initialCwd && { initialCwd }),
    ...(value.isHeld === true && { isHeld: true }),
    ...(window && { window }),
  }
}
