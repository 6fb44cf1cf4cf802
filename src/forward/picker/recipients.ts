import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { isBotContact } from '#shared/im/contacts.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'
import { alphabetIndexFor, groupByIndexKey } from '#shared/names/alphabetIndex.ts'
import { type ContactFields, contactMatchesQuery } from '#shared/names/matchContact.ts'
import { groupMatchesQuery } from '#shared/names/matchGroup.ts'
import { repeated } from '#shared/text/repeated.ts'

/** The private chat of an AI: with a colleague, or with the assistant of a computer. */
export type AiAddress = { colleagueId: string } | { host: string }

/** Somebody or something that can be sent to. */
export interface RecipientTarget {
  /** The same person has the same key in every section, but another one as a recent chat. */
  key: string
  /** "self" is the chat in which the user's devices pass each other files. */
  kind: 'self' | 'group' | 'bot' | 'direct' | 'agent' | 'assistant' | 'contact'
  /** Of a group and of "self". */
  conv?: string
  /** The account of a person or a bot. */
  to?: string
  ai?: AiAddress
  name: string
  sub?: string
  disabled?: boolean
  /** Found by this too. */
  searchAlias?: string
  /** An emoji or a picture of an AI. */
  avatar?: string
  /** A group's row in the list of chats. */
  row?: ImConversation
}

export interface RecipientSection {
  key: string
  title: string
  /** Folded until it is opened. */
  collapsible: boolean
  items: readonly RecipientTarget[]
}

interface AiRecipient {
  name: string
  avatar?: string
  online: boolean
}

export interface RecipientInput {
  convs: readonly ImConversation[]
  /** A conversation to leave out. */
  srcConv?: string
  me: string
  friends: readonly string[]
  /** From `organisationSections`. */
  orgs: readonly RecipientSection[]
  /** The user's own, by their accounts. */
  bots: readonly string[]
  agents: readonly (AiRecipient & { id: string; role: string })[]
  assistants: readonly (AiRecipient & { host: string })[]
  nameOfConv: (row: ImConversation) => string
  nameOfUser: (account: string) => string
  /** What tells somebody from others of the same name. */
  subtitleOf: (account: string) => string
  /** What tells groups from others of the same name, by their ids. */
  groupNotes: ReadonlyMap<string, string>
  labels: Record<
    'agents' | 'assistants' | 'bots' | 'fileTransfer' | 'friends' | 'group' | 'offline' | 'recent',
    string
  >
}

const distinctAccounts = (accounts: readonly string[], me: string) =>
  [...new Set(accounts)].filter((account) => account && !sameAccount(account, me))

type Names = Pick<RecipientInput, 'nameOfUser' | 'subtitleOf'>

const contactTarget = (to: string, { nameOfUser, subtitleOf }: Names): RecipientTarget => ({
  key: `u:${to}`,
  kind: 'contact',
  to,
  name: nameOfUser(to),
  sub: subtitleOf(to),
})

/** Everybody in each organisation, in the order of their names. */
export function organisationSections(
  orgs: readonly { id: string; name: string; members: readonly string[] }[],
  { locale, me, ...names }: Names & { locale: string; me: string },
): RecipientSection[] {
  const order = alphabetIndexFor(locale)
  return orgs.map(({ id, members, name }) => {
    const people = distinctAccounts(members, me).map((account) => contactTarget(account, names))
    const items = groupByIndexKey(people, (person) => person.name, order).flatMap((group) => group.items)
    return { key: `org:${id}`, title: name, collapsible: false, items }
  })
}

/** Everywhere something can be sent to. */
export function buildRecipientSections(input: RecipientInput): RecipientSection[] {
  const { agents, assistants, bots, friends, labels, me, nameOfUser, orgs } = input
  const recent = recentChats(input)
  const withChat = new Set(recent.flatMap(({ to }) => (to === undefined ? [] : normalizeAccount(to))))
  const botsWithoutChat = distinctAccounts(bots, me).filter((bot) => !withChat.has(normalizeAccount(bot)))
  const section = (key: keyof typeof labels, collapsible: boolean, items: RecipientTarget[]) => ({
    key,
    title: labels[key],
    collapsible,
    items,
  })
  return [
    section('recent', false, recent),
    section(
      'agents',
      true,
      agents.map(({ avatar, id, name, online, role }) => ({
        key: `a:${id}`,
        kind: 'agent',
        ai: { colleagueId: id },
        name,
        sub: online ? role : labels.offline,
        searchAlias: role,
        ...(avatar && { avatar }),
      })),
    ),
    section(
      'assistants',
      true,
      assistants.map(({ avatar, host, name, online }) => ({
        key: `s:${host}`,
        kind: 'assistant',
        ai: { host },
        name,
        ...(!online && { sub: labels.offline }),
        ...(avatar && { avatar }),
      })),
    ),
    ...orgs,
    section(
      'friends',
      false,
      distinctAccounts(friends, me).map((account) => contactTarget(account, input)),
    ),
    section(
      'bots',
      true,
      botsWithoutChat
        .map((to): RecipientTarget => ({ key: `b:${to}`, kind: 'bot', to, name: nameOfUser(to), sub: to }))
        .sort((a, b) => a.name.localeCompare(b.name, 'zh')),
    ),
  ].filter(({ items }) => items.length > 0)
}

/** Chats with an AI have no peer: it is listed among its like. */
function recentChats(input: RecipientInput): RecipientTarget[] {
  const { bots, convs, groupNotes, labels, me, nameOfConv, srcConv, subtitleOf } = input
  const myBots = new Set(bots.map(normalizeAccount))
  return convs.flatMap((row): RecipientTarget[] => {
    const { id, kind, peer, peerBot } = row
    if (id === srcConv) return []
    const key = `c:${id}`
    if (isFileTransferChat(row)) return [{ key, kind: 'self', conv: id, name: labels.fileTransfer }]
    if (kind === 'group')
      return [
        { key, kind: 'group', conv: id, name: nameOfConv(row), sub: groupNotes.get(id) || labels.group, row },
      ]
    if (!peer || sameAccount(peer, me)) return []
    const isBot = isBotContact({ flag: peerBot, username: peer, myBots })
    const about = { key, to: peer, name: nameOfConv(row) }
    return [
      isBot
        ? { ...about, kind: 'bot', sub: labels.bots }
        : { ...about, kind: 'direct', sub: subtitleOf(peer) },
    ]
  })
}

/** The sections with those who answer to the query only. */
export function searchRecipients(
  sections: readonly RecipientSection[],
  query: string,
  { contactFieldsOf, me }: { contactFieldsOf: (account: string) => ContactFields; me: string },
): readonly RecipientSection[] {
  if (!query) return sections
  const answers = ({ kind, name, row, searchAlias, to }: RecipientTarget) => {
    if (kind === 'group') {
      const members = (row?.faces ?? []).map(contactFieldsOf)
      return groupMatchesQuery({ title: name, members, at: 0 }, query, me)
    }
    return (
      (to !== undefined && contactMatchesQuery(contactFieldsOf(to), query)) ||
      contactMatchesQuery({ account: name, nickname: searchAlias }, query)
    )
  }
  return sections
    .map((section) => ({ ...section, items: section.items.filter(answers) }))
    .filter(({ items }) => items.length > 0)
}

/** What a search found is always shown. */
export const isSectionOpen = (section: RecipientSection, openKeys: readonly string[], query: string) =>
  !section.collapsible || query !== '' || openKeys.includes(section.key)

/** How the relay is told whom a message is for. */
export const forwardDestination = ({ conv, to }: RecipientTarget): { conv: string } | { to: string } =>
  conv ? { conv } : { to: String(to) }

/**
 * Names a target among all that was ever forwarded. A person has one name, whichever of their rows was chosen: the first
 * message to them brings them among the recent chats.
 */
export const lastingNameOf = ({ key, to }: RecipientTarget) => (to ? `u:${normalizeAccount(to)}` : key)

/** The names that more than one of them bears. */
export const sharedNames = (targets: Iterable<RecipientTarget>) =>
  repeated(new Map([...targets].map((target) => [lastingNameOf(target), target.name])).values())

export const targetsByKey = (sections: readonly RecipientSection[]): ReadonlyMap<string, RecipientTarget> =>
  new Map(sections.flatMap(({ items }) => items.map((target) => [target.key, target] as const)))
