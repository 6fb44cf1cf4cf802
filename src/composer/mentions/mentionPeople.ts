import type { MentionRoster } from '#markdown/mentions/mentionCandidates.ts'
import type { PeopleNames } from '#people/contacts/names.ts'
import { mentionNameFor, type Person } from '#shared/im/mentions.ts'
import { contactMatchesQuery } from '#shared/names/matchContact.ts'

/** Who belongs together and can be mentioned among each other. */
export interface MentionGroup {
  members: readonly { username: string; kind?: string | undefined }[]
  agents: readonly { name: string; colleagueId?: string; avatar?: string; title?: string }[]
}

/** The people of a group with all names by which the user knows them. */
export const rosterPeople = (
  members: MentionGroup['members'],
  { fieldsOf }: Pick<PeopleNames, 'fieldsOf'>,
  query = '',
): MentionRoster['humans'] =>
  members.map(({ kind, username }) => {
    const fields = fieldsOf(username)
    const { nickname, realName, remark } = fields
    // Whoever answers to it in another way, such as in pinyin, does so by this name too.
    const isMeant = query !== '' && contactMatchesQuery(fields, query)
    const aliases = [remark, isMeant ? query : undefined].filter((name) => name !== undefined)
    return {
      username,
      aliases,
      ...(kind && { kind }),
      ...(nickname && { nickname }),
      ...(realName && { realName }),
    }
  })

/** Whom an "@" may mean in a group. */
export const mentionRoster = (
  { agents, members }: MentionGroup,
  names: Pick<PeopleNames, 'fieldsOf'>,
  query = '',
): MentionRoster => ({ humans: rosterPeople(members, names, query), agents })

/** The same for finding out whom a message mentions. */
export const mentionable = ({ agents, humans }: MentionRoster): Person[] => [
  ...humans,
  ...agents.map(({ colleagueId, name }) => ({ username: `agent:${colleagueId ?? name}`, nickname: name })),
]

/** What stands behind an "@" that means somebody of a group, who may have left it. */
export function mentionInGroup(
  group: MentionGroup,
  names: Pick<PeopleNames, 'fieldsOf'>,
  username: string,
): string {
  const [person] = rosterPeople([{ username }], names)
  return mentionNameFor(person!, [...mentionable(mentionRoster(group, names)), person!])
}
