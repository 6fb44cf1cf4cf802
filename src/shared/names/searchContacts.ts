/*
 * Searches contacts, groups and messages for one query and returns the best hits of each kind with
 * their full number. The query is folded into a needle once; each kind is then matched and ordered
 * in its own way before takeTop cuts it to the cap. Callers keep their own row types: callbacks
 * read what matching needs, and the same row comes back beside its match. The list of contacts can
 * be put together beforehand by buildSearchContacts, which merges several lists of accounts.
 */
import { normalizeAccount, sameAccount } from '../account/names.ts'
import { alphabetIndexFor, groupByIndexKey } from './alphabetIndex.ts'
import { type ContactFields, type ContactMatch, contactRank, matchContact } from './matchContact.ts'
import { type GroupMatch, type GroupSearchInput, matchGroup } from './matchGroup.ts'
import { findMatchRanges, type Range, searchNeedle } from './query.ts'

/** How many hits of each kind a search shows at first. */
export const searchSectionPreviewCount = 3

interface SearchHits<Hit> {
  /**
   * Counted before the cut, so it may exceed the number of items.
   */
  total: number
  /** The first of them. */
  items: readonly Hit[]
}

interface SearchInput<Contact, Group, Message> {
  contacts: readonly Contact[]
  contactOf: (row: Contact) => ContactFields
  groups: readonly Group[]
  groupOf: (row: Group) => GroupSearchInput
  /** Chosen by the relay: all of them are hits. */
  messages: readonly Message[]
  messageOf: (row: Message) => { at: number; body: string }
  locale: string
  /**
   * The user's own account, which is left out of the contact hits and passed on to the matching of
   * groups.
   */
  me: string
  /** The most of each kind. */
  cap?: number
}

/** A kind without hits is absent. */
interface SearchResult<Contact, Group, Message> {
  contacts?: SearchHits<{ row: Contact; match: ContactMatch }>
  groups?: SearchHits<{ row: Group; match: GroupMatch }>
  messages?: SearchHits<{ row: Message; ranges: readonly Range[] }>
}

/**
 * Returning undefined for no hits lets the caller leave out the kind altogether.
 */
const takeTop = <Hit>(hits: readonly Hit[], cap: number): SearchHits<Hit> | undefined =>
  hits.length > 0 ? { total: hits.length, items: hits.slice(0, cap) } : undefined

export function searchContacts<Contact, Group, Message>(
  input: SearchInput<Contact, Group, Message>,
  query: string,
): SearchResult<Contact, Group, Message> {
  const needle = searchNeedle(query)
  // Without a needle even the messages are absent, though the relay chose them.
  if (!needle) return {}
  const { cap = searchSectionPreviewCount } = input
  const contacts = takeTop(contactHits(input, needle), cap)
  const groups = takeTop(groupHits(input, needle), cap)
  const messages = takeTop(messageHits(input, needle), cap)
  return { ...(contacts && { contacts }), ...(groups && { groups }), ...(messages && { messages }) }
}

/**
 * An infinite cap works because slice stops at the end of the list.
 */
export const searchContactsAll = <Contact, Group, Message>(
  input: SearchInput<Contact, Group, Message>,
  query: string,
) => searchContacts({ ...input, cap: Number.POSITIVE_INFINITY }, query)

function contactHits<Contact>(
  {
    contacts,
    contactOf,
    locale,
    me,
  }: Pick<SearchInput<Contact, never, never>, 'contacts' | 'contactOf' | 'locale' | 'me'>,
  needle: string,
) {
  // One list for each rank, best first. A rank beyond 2 would have no list to go into and the push
  // would throw, so a new rank needs another list here.
  const byRank: { row: Contact; match: ContactMatch }[][] = [[], [], []]
  for (const row of contacts) {
    const fields = contactOf(row)
    const match = sameAccount(fields.account, me) ? undefined : matchContact(fields, needle)
    if (match) byRank[contactRank(match, needle)]!.push({ row, match })
  }
  const index = alphabetIndexFor(locale)
  // Grouping by letter serves only to sort: the letters are thrown away, and each rank is in
  // alphabetical order by itself.
  return byRank.flatMap((hits) =>
    groupByIndexKey(hits, ({ match }) => match.name, index).flatMap(({ items }) => items),
  )
}

function groupHits<Group>(
  { groups, groupOf, me }: Pick<SearchInput<never, Group, never>, 'groups' | 'groupOf' | 'me'>,
  needle: string,
) {
  const hits = groups.flatMap((row) => {
    const group = groupOf(row)
    const match = matchGroup(group, needle, me)
    return match ? [{ row, match, at: group.at }] : []
  })
  // Tests for presence, not length, because a title found by pinyin has no ranges to highlight.
  const isByTitle = ({ match }: (typeof hits)[number]) => Number(match.nameRanges !== undefined)
  // Hits by title come first and the newer first among equals: a title hit of time 1 still
  // precedes a member hit of time 9.
  return hits
    .sort((a, b) => isByTitle(b) - isByTitle(a) || b.at - a.at)
    .map(({ row, match }) => ({ row, match }))
}

/**
 * Filters nothing out, whatever ranges a body yields. Sorting works on the array that map made, so
 * the caller's list keeps its order.
 */
const messageHits = <Message>(
  { messages, messageOf }: Pick<SearchInput<never, never, Message>, 'messages' | 'messageOf'>,
  needle: string,
) =>
  messages
    .map((row) => ({ row, ...messageOf(row) }))
    .sort((a, b) => b.at - a.at)
    .map(({ row, body }) => ({ row, ranges: findMatchRanges(body, needle) }))

/** Everybody whom a search may find, each account once: friends, then people of my organisations, then bots. */
export function buildSearchContacts(
  { friends, orgMembers, bots }: Record<'friends' | 'orgMembers' | 'bots', readonly string[]>,
  fieldsOf: (account: string) => ContactFields,
): ContactFields[] {
  // Built from the whole list of bots, so that a friend who is also a bot gets the mark even
  // though the friend's entry is kept.
  const isBot = new Set(bots.map(normalizeAccount))
  const accounts = new Map<string, string>()
  for (const account of [...friends, ...orgMembers, ...bots]) {
    const key = normalizeAccount(account)
    // The first spelling of an account wins, and the map keeps the order in which accounts were
    // added.
    if (key && !accounts.has(key)) accounts.set(key, account)
  }
  return Array.from(accounts, ([key, account]) => ({
    ...fieldsOf(account),
    ...(isBot.has(key) && { bot: true }),
  }))
}
