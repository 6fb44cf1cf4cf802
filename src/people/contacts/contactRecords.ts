/*
 * Turns unknown data from the relay or the phone's store into typed contacts. Unusable rows are
 * dropped one by one, while a list that is missing or no array gives undefined, so that callers
 * can tell unreadable from empty. readKeptNames differs and gives an empty map in that case.
 */
import { normalizeAccount } from '#shared/account/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** A friend, or somebody who was asked to become one. */
export interface Friend {
  username: string
  kind?: string
}

/** Somebody who wants to become a friend. */
export interface FriendRequest {
  username: string
  message?: string
  at?: number
}

export interface FriendLists {
  friends: readonly Friend[]
  incoming: readonly FriendRequest[]
  outgoing: readonly Friend[]
}

/** A bot of the user's own; what it does is read where it is shown. */
export interface BotAccount {
  id: string
  name: string
  createdAt: number
  runtime?: unknown
  groups?: unknown
  recent?: unknown
}

/**
 * Rows that are no records are gone before read runs, and read drops a row by giving undefined. Of
 * [{ username: 'Lin' }, {}, null] only the first is left: null fails isRecord, {} has no username.
 */
const listOf = <Row>(value: unknown, read: (row: Record<string, unknown>) => Row | undefined) =>
  Array.isArray(value)
    ? value
        .filter(isRecord)
        .map(read)
        .filter((row) => row !== undefined)
    : undefined

const usernameOf = (row: Record<string, unknown>) => normalizeAccount(filledText(row.username))
const timeOf = (value: unknown) => (typeof value === 'number' ? value : undefined)

const readFriend = (row: Record<string, unknown>): Friend | undefined => {
  const username = usernameOf(row)
  return username ? definedFields({ username, kind: filledText(row.kind) }) : undefined
}

const readRequest = (row: Record<string, unknown>): FriendRequest | undefined => {
  const username = usernameOf(row)
  if (!username) return undefined
  return definedFields({ username, message: filledText(row.message), at: timeOf(row.at) })
}

export function readFriendLists(reply: unknown): FriendLists | undefined {
  if (!isRecord(reply)) return undefined
  const friends = listOf(reply.friends, readFriend)
  // Only friends is required. An unreadable incoming or outgoing, such as 'none', becomes an empty
  // list and doesn't cost the rest.
  if (!friends) return undefined
  const incoming = listOf(reply.incoming, readRequest) ?? []
  return { friends, incoming, outgoing: listOf(reply.outgoing, readFriend) ?? [] }
}

/** The text that each row gives to an account, such as a remark. */
export function readNames(
  list: unknown,
  field: 'nickname' | 'remark',
): ReadonlyMap<string, string> | undefined {
  const pairs = listOf(list, (row): [string, string] | undefined => {
    const [username, name] = [usernameOf(row), givenName(row[field])]
    return username && name ? [username, name] : undefined
  })
  // Of two rows for one account the later wins.
  return pairs && new Map(pairs)
}

/** The texts that accounts were given, as the phone has kept them. */
export const readKeptNames = (stored: unknown): ReadonlyMap<string, string> =>
  new Map(
    (Array.isArray(stored) ? stored : []).filter(
      (pair): pair is [string, string] =>
        Array.isArray(pair) && pair.length === 2 && pair.every((text) => typeof text === 'string'),
    ),
  )

export const readBots = (list: unknown): BotAccount[] | undefined =>
  listOf(list, (row): BotAccount | undefined => {
    const [id, name] = [filledText(row.id), givenName(row.name)]
    if (!id || !name) return undefined
    const { groups, recent, runtime } = row
    // runtime, groups and recent are passed on unchecked, hence their type unknown. Without a
    // numeric createdAt the bot counts as made at 0.
    return definedFields({ id, name, createdAt: timeOf(row.createdAt) ?? 0, runtime, groups, recent })
  })

export interface BlockedUser {
  username: string
  /** 0 where the relay doesn't tell. */
  at: number
}

/**
 * The username is kept in the relay's spelling, so whoever compares it has to normalize it or use
 * sameAccount.
 */
export const parseBlockList = (reply: unknown): BlockedUser[] | undefined =>
  isRecord(reply)
    ? listOf(reply.blocks, (row) =>
        typeof row.username === 'string' ? { username: row.username, at: timeOf(row.at) ?? 0 } : undefined,
      )
    : undefined
