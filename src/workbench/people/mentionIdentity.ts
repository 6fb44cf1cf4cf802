import { definedFields } from '#shared/definedFields.ts'
import { contactNameForOthers } from '#shared/im/contacts.ts'
import type { Person } from '#shared/im/mentions.ts'
import type { ParticipantRef } from '../records/fields.ts'
import type { GroupRosterEntry } from './groupRosterLoader.ts'

/** Somebody as an "@" may name them. */
export function mentionIdentity(entry: GroupRosterEntry): Person {
  const { aliases = [], kind, name, nickname, realName, username = name } = entry
  if (kind === 'ai') return { username: `agent:${name}`, nickname: name, aliases: [name] }
  return definedFields({ username, realName, nickname, aliases: [name, ...aliases] })
}

export const findRosterMember = (members: readonly GroupRosterEntry[], { kind, id }: ParticipantRef) =>
  members.find((member) => member.kind === kind && member.id === id)

/** As the user knows them; whoever has left the group is called as what they wrote says. */
export const nameOf = (members: readonly GroupRosterEntry[], person: ParticipantRef & { name: string }) =>
  findRosterMember(members, person)?.name ?? person.name

/** How somebody is called in a text that others read, where the user's own name for them has no place. */
export function nameForOthers(
  members: readonly GroupRosterEntry[],
  person: ParticipantRef & { name: string },
): string {
  const member = findRosterMember(members, person)
  return member?.username ? contactNameForOthers(member.username, member) : person.name
}
