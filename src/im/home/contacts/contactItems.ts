/*
 * Turns organisations and friends into one flat list of heads, letters and people, and works out
 * which part of it lies in sight. contactItems builds the lines, itemTops adds up their heights,
 * and itemsWithin picks an index range from those tops, so the tops must come from the same items
 * that are drawn. Grouping members by letter is remembered for each members array, and the user is
 * left out only after that. Searching by work and counting accounts stand apart from this path.
 */
import type { Friend } from '#people/contacts/contactRecords.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { alphabetIndexFor, groupByIndexKey, type IndexGroup } from '#shared/names/alphabetIndex.ts'
import { matchRangesForQuery } from '#shared/names/query.ts'
import type { OrgEntry, OrgMember } from '#shared/office/orgDirectory.ts'

/** One line of the long part of the contacts. */
export type ContactItem =
  | { kind: 'head'; key: string; title: string; count: number }
  | { kind: 'letter'; key: string; letter: string }
  | { kind: 'member'; key: string; member: OrgMember }
  | { kind: 'friend'; key: string; friend: Friend }

/**
 * Keyed by the array itself, so an entry can go when its list does; a list changed in place could
 * still get its old groups.
 */
const sorted = new WeakMap<readonly OrgMember[], { by: string; groups: IndexGroup<OrgMember>[] }>()

/** Thousands of names are sorted once for each list that the relay has sent, and anew when one shows otherwise. */
function byLetter(members: readonly OrgMember[], { displayNameOf, locale }: Sources) {
  const nameOf = ({ realName, username }: OrgMember) => realName || displayNameOf(username)
  const changing = members.filter(({ realName }) => !realName).map(nameOf)
  // Names taken from displayNameOf can change while the array stays the same, so they and the
  // locale decide whether the remembered groups still hold.
  const by = [locale, ...changing].join('\n')
  const known = sorted.get(members)
  if (known?.by === by) return known.groups
  const groups = groupByIndexKey(members, nameOf, alphabetIndexFor(locale))
  sorted.set(members, { by, groups })
  return groups
}

interface Sources {
  orgs: readonly OrgEntry[]
  friends: readonly Friend[]
  displayNameOf: (account: string) => string
  me: string
  locale: string
  friendsTitle: string
}

/** Everybody in my organisations by letter, then my friends by name. */
export function contactItems(sources: Sources): ContactItem[] {
  const { displayNameOf, friends, friendsTitle, locale, me, orgs } = sources
  const items: ContactItem[] = []
  for (const { id, members = [], name } of orgs) {
    const count = members.filter(({ username }) => !sameAccount(username, me)).length
    items.push({ kind: 'head', key: id, title: name, count })
    for (const { key: letter, items: group } of byLetter(members, sources)) {
      // The user is taken out here and not before grouping, so the remembered groups don't depend
      // on me; a letter that held only the user gets no line.
      const others = group.filter(({ username }) => !sameAccount(username, me))
      if (others.length > 0) items.push({ kind: 'letter', key: `${id} ${letter}`, letter })
      for (const member of others)
        items.push({ kind: 'member', key: `${id} ${letter} ${member.username}`, member })
    }
  }
  items.push({ kind: 'head', key: 'friends', title: friendsTitle, count: friends.length })
  const nameOf = ({ username }: Friend) => displayNameOf(username)
  // Friends are ordered by their letter groups, but no letter lines are written for them, so
  // lettersIn names only letters of the organisations.
  for (const group of groupByIndexKey(friends, nameOf, alphabetIndexFor(locale)))
    for (const friend of group.items) items.push({ kind: 'friend', key: `friend ${friend.username}`, friend })
  return items
}

/** Whom else a search finds in my organisations: by their job, their department or the organisation. */
export const foundByWork = (
  orgs: readonly OrgEntry[],
  query: string,
  others: ReadonlySet<string>,
): ContactItem[] =>
  orgs.flatMap(({ id, members = [], name }) => {
    // The organisation's name counts for each member: a query that matches it finds all of them
    // except those in others.
    const found = members.filter(
      ({ deptName = '', jobTitle = '', username }) =>
        !others.has(username) &&
        [name, deptName, jobTitle].some((text) => matchRangesForQuery(text, query).length > 0),
    )
    if (found.length === 0) return []
    return [
      { kind: 'head', key: id, title: name, count: found.length },
      ...found.map((member) => ({ kind: 'member' as const, key: `${id} ${member.username}`, member })),
    ]
  })

export const lettersIn = (items: readonly ContactItem[]): ReadonlySet<string> =>
  new Set(items.flatMap((item) => (item.kind === 'letter' ? item.letter : [])))

type ItemHeights = Record<'head' | 'letter' | 'row', number>

const heightOf = ({ kind }: ContactItem, heights: ItemHeights) =>
  kind === 'head' || kind === 'letter' ? heights[kind] : heights.row

/** Where each item begins; behind them all, where the list ends. */
export function itemTops(items: readonly ContactItem[], heights: ItemHeights): number[] {
  // Starting with 0 makes the result one longer than items; an empty list gives [0].
  const tops = [0]
  for (const item of items) tops.push(tops.at(-1)! + heightOf(item, heights))
  return tops
}

/** The items that reach into a stretch of the list. */
export function itemsWithin(tops: readonly number[], { top, bottom }: { top: number; bottom: number }) {
  // The last top is the end of the list and no item, so neither index goes beyond it. The index to
  // is exclusive, and a stretch below the end gives an empty range.
  const last = tops.length - 1
  let from = 0
  while (from < last && tops[from + 1]! <= top) from++
  let to = from
  while (to < last && tops[to]! < bottom) to++
  return { from, to }
}

interface Counted {
  me: string
  orgs: readonly OrgEntry[]
  friends: readonly Friend[]
  bots: readonly { name: string }[]
  colleagues: readonly { name: string }[]
}

/** How many there are of each kind, each account once and without the user. */
export function contactTally({ bots, colleagues, friends, me, orgs }: Counted) {
  // Accounts are normalised before they go into the Set, so somebody who belongs to two
  // organisations counts once, however the account is spelled.
  const count = (accounts: readonly string[]) =>
    [...new Set(accounts.map(normalizeAccount))].filter((account) => !sameAccount(account, me)).length
  return {
    friends: count(friends.map(({ username }) => username)),
    mates: count(orgs.flatMap(({ members = [] }) => members.map(({ username }) => username))),
    bots: count(bots.map(({ name }) => name)),
    colleagues: count(colleagues.map(({ name }) => name)),
  }
}
