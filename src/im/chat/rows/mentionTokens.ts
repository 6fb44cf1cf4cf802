/*
 * Works out which names in a group chat point at one member alone, for marking mentions in its
 * messages. The computing is a plain function over the roster; the hook feeds it the contacts, the
 * organisations and the user's own account. The hook keeps the result for each group record, so
 * that the rows of a chat share one list.
 */
import { rosterPeople } from '#composer/mentions/mentionPeople.ts'
import type { MentionToken } from '#markdown/mentions/mentionSegments.ts'
import { type PeopleNames, peopleNames } from '#people/contacts/names.ts'
import { useContacts, useOrgDirectory } from '#people/contacts/useContacts.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { personNameIndex, personNames } from '#shared/im/mentions.ts'
import type { ImGroupInfo } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import { useGroupInfo } from '../ChatContext.ts'

type People = Pick<ImGroupInfo, 'agents' | 'members' | 'orgId'>

/** The names that mean exactly one member of a group. */
export function mentionTokens(
  group: People,
  names: Pick<PeopleNames, 'fieldsOf' | 'realNamesIn'>,
  me: string,
): MentionToken[] {
  const people = rosterPeople(group, names)
  // AIs without a name are left out. The others get a made-up username, so that they stand in the
  // same index as the people.
  const ais = group.agents
    .filter(({ name }) => name)
    .map(({ name }) => ({ username: `agent:${name}`, nickname: name }))
  const index = personNameIndex([...people, ...ais])
  // A name stays only if the index leads from it back to the same person. With lin and li both
  // called 小林, that name is dropped for both, while "lin" and "li" remain.
  const named = people.flatMap((person) =>
    personNames(person)
      .filter((name) => index.resolve(name.toLowerCase()) === normalizeAccount(person.username))
      .map((name) => ({ t: name, ...(sameAccount(person.username, me) && { me: true }) })),
  )
  return [...named, ...ais.map(({ nickname }) => ({ t: nickname }))]
}

/**
 * One array for every call without a group, so that its identity doesn't change between renders.
 */
const none: readonly MentionToken[] = []

interface Known {
  contacts: object
  orgs: object
  tokens: readonly MentionToken[]
}
/** Thousands of messages share them. */
const known = new WeakMap<People, Known>()

/** The names that stand out in the open group; none in other chats. */
export function useMentionTokens(): readonly MentionToken[] {
  const { ctl, messaging } = useIm()
  const contacts = useContacts(ctl)
  const { orgs } = useOrgDirectory(ctl)
  const info = useGroupInfo((whole) => whole)
  if (!info) return none
  const kept = known.get(info)
  // The tokens hold only as long as contacts and orgs are the very same objects. A new group
  // record is a new key, and the old entry can go with the old record.
  if (kept && kept.contacts === contacts && kept.orgs === orgs) return kept.tokens
  const tokens = mentionTokens(info, peopleNames(contacts, orgs), messaging.signIn.me)
  known.set(info, { contacts, orgs, tokens })
  return tokens
}
