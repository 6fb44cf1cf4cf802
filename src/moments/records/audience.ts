import { normalizeAccount } from '#shared/account/names.ts'
import { isRecord } from '#shared/records.ts'

export const momentVisibilities = ['friends', 'private', 'include', 'exclude'] as const
export type MomentVisibility = (typeof momentVisibilities)[number]

export type AudienceGroup = 'friends' | 'colleagues'

/** Whom a post is shown to, or hidden from. */
export interface MomentAudience {
  users: readonly string[]
  /** All colleagues, or all friends who aren't. */
  groups: readonly AudienceGroup[]
  /** Ids of organisations with all their members. */
  orgs: readonly string[]
}

/** Somebody who can be chosen. */
export interface AudienceContact {
  username: string
  kind: 'colleague' | 'friend'
}

export const emptyAudience: MomentAudience = { users: [], groups: [], orgs: [] }

export const readVisibility = (value: unknown): MomentVisibility =>
  momentVisibilities.find((visibility) => visibility === value) ?? 'friends'

const distinct = <Item>(items: unknown, isItem: (item: unknown) => item is Item): Item[] =>
  Array.isArray(items) ? [...new Set(items.filter(isItem))] : []

const isName = (item: unknown): item is string => typeof item === 'string' && item !== ''
const isGroup = (item: unknown): item is AudienceGroup => item === 'friends' || item === 'colleagues'

export function normalizeAudience(value: unknown): MomentAudience {
  const { groups, orgs, users } = isRecord(value) ? value : {}
  return { users: distinct(users, isName), groups: distinct(groups, isGroup), orgs: distinct(orgs, isName) }
}

export const audienceSize = ({ groups, orgs, users }: MomentAudience) =>
  users.length + groups.length + orgs.length

/** Whether somebody was chosen where the visibility asks for it. */
export const audienceIsComplete = (visibility: MomentVisibility, audience: MomentAudience) =>
  visibility === 'friends' || visibility === 'private' || audienceSize(audience) > 0

/** Whom I can choose from: colleagues first, and nobody twice. */
export function audienceContacts(
  me: string,
  friends: readonly string[],
  colleagues: readonly string[],
): AudienceContact[] {
  const seen = new Set([normalizeAccount(me)])
  const pick = (names: readonly string[], kind: AudienceContact['kind']) =>
    names.map(normalizeAccount).flatMap((username) => {
      if (!username || seen.has(username)) return []
      seen.add(username)
      return { username, kind }
    })
  return [...pick(colleagues, 'colleague'), ...pick(friends, 'friend')]
}

export const groupOf = ({ kind }: AudienceContact): AudienceGroup =>
  kind === 'colleague' ? 'colleagues' : 'friends'

export const inAudience = (contact: AudienceContact, { groups, users }: MomentAudience) =>
  users.includes(contact.username) || groups.includes(groupOf(contact))

const without = <Item>(items: readonly Item[], item: Item) => items.filter((other) => other !== item)

const toggled = <Item>(items: readonly Item[], item: Item) =>
  items.includes(item) ? without(items, item) : [...items, item]

/** Somebody who is taken out of a whole group leaves all others of it chosen one by one. */
export function toggleAudienceUser(
  contact: AudienceContact,
  audience: MomentAudience,
  contacts: readonly AudienceContact[],
): MomentAudience {
  const group = groupOf(contact)
  if (!audience.groups.includes(group))
    return { ...audience, users: toggled(audience.users, contact.username) }
  const others = contacts.filter(
    ({ kind, username }) => kind === contact.kind && username !== contact.username,
  )
  const users = [...new Set([...audience.users, ...others.map(({ username }) => username)])]
  return { ...audience, users, groups: without(audience.groups, group) }
}

export function toggleAudienceGroup(
  group: AudienceGroup,
  audience: MomentAudience,
  contacts: readonly AudienceContact[],
): MomentAudience {
  const groups = toggled(audience.groups, group)
  if (!groups.includes(group)) return { ...audience, groups }
  const members = new Set(contacts.filter((it) => groupOf(it) === group).map(({ username }) => username))
  return { ...audience, groups, users: audience.users.filter((name) => !members.has(name)) }
}

export const toggleAudienceOrg = (orgId: string, audience: MomentAudience): MomentAudience => ({
  ...audience,
  orgs: toggled(audience.orgs, orgId),
})
