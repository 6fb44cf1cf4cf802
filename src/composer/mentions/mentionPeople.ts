import type { MentionRoster } from '#markdown/mentions/mentionCandidates.ts'
import type { NamingGroup, PeopleNames } from '#people/contacts/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { mentionNameFor, type Person } from '#shared/im/mentions.ts'
import { contactMatchesQuery } from '#shared/names/matchContact.ts'

/** Who belongs together and can be mentioned among each other. */
export interface MentionGroup extends NamingGroup {
  agents: readonly { name: string; colleagueId?: string; avatar?: string; title?: string }[]
}

type Names = Pick<PeopleNames, 'fieldsOf' | 'realNamesIn'>

/** The people of a group with all names by which the user knows them. */
export const rosterPeople = (group: NamingGroup, names: Names, query = ''): MentionRoster['humans'] =>
  group.members.map(personIn(group, names, query))

const personIn = (group: NamingGroup | undefined, { fieldsOf, realNamesIn }: Names, query = '') => {
  const realNamesOf = realNamesIn(group)
  return ({ kind, username }: NamingGroup['members'][number]) => {
    const { nickname, remark } = fieldsOf(username)
    const { all, shared } = realNamesOf(username)
    // Whoever answers to it in another way, such as in pinyin, does so by this name too.
    const isMeant =
      query !== '' &&
      (all.length > 0 ? all : [undefined]).some((realName) =>
        contactMatchesQuery({ account: username, remark, nickname, realName }, query),
      )
    return definedFields({
      username,
      aliases: [remark, ...all, isMeant ? query : undefined].filter((name) => name !== undefined),
      kind,
      nickname,
      realName: shared,
    })
  }
}

/** Whom an "@" may mean in a group. */
export const mentionRoster = (group: MentionGroup, names: Names, query = ''): MentionRoster => ({
  humans: rosterPeople(group, names, query),
  agents: group.agents,
})

/**
 * All of a group whom a message may mention, to find out whom it does. AI colleagues of one name are one: with an "@" the
 * relay gets no more than that.
 */
export const mentionable = ({ agents, humans }: MentionRoster): Person[] => [
  ...humans,
  ...agents.map(({ name }) => ({ username: `agent:${name}`, nickname: name })),
]

/** What stands behind an "@" that means somebody of a group, who may have left it. */
export function mentionInGroup(group: MentionGroup | undefined, names: Names, username: string): string {
  const person = personIn(group, names)({ username })
  return mentionNameFor(person, [...(group ? mentionable(mentionRoster(group, names)) : []), person])
}
