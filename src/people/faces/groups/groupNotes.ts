/*
 * Builds a short note for each group chat, keyed by conversation id. Groups are compared by title
 * and organisation together; the members' names are added just where another group has both the
 * same.
 */
import { sameAccount } from '#shared/account/names.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { groupOrgName } from '#shared/im/groups.ts'
import type { Organization } from '#shared/office/orgDirectory.ts'
import { repeated } from '#shared/text/repeated.ts'
import type { Translate } from '#shared/text/translate.ts'
import { groupFacesOf } from './groupFaces.ts'

interface Around {
  me: string
  orgs: readonly Organization[]
  displayNameOf: (account: string) => string
  tr: Translate
}

/**
 * What tells each group from the others of its name: its organisation, and where that is the same who is in it, first
 * those who aren't in the others.
 */
export function groupNotes(
  chats: readonly ImConversation[],
  { displayNameOf, me, orgs, tr }: Around,
): ReadonlyMap<string, string> {
  const groups = chats
    .filter(({ kind }) => kind === 'group')
    .map((row) => ({ row, orgName: groupOrgName(row.orgId, orgs) ?? '' }))
  // Two groups of one title in different organisations get different keys, so the organisation
  // alone tells them apart.
  const keyOf = ({ orgName, row }: (typeof groups)[number]) => `${row.title}\n${orgName}`
  const shared = repeated(groups.map(keyOf))

  const peopleIn = (group: (typeof groups)[number]) => {
    const namesakes = groups.filter((one) => one !== group && keyOf(one) === keyOf(group))
    const elsewhere = new Set(namesakes.flatMap(({ row }) => row.faces))
    // false counts as 0, so members found in no namesake come first: of lin and chen, with lin in
    // the other group too, chen leads.
    return groupFacesOf(group.row, displayNameOf, tr)
      .filter(({ account }) => !sameAccount(account, me))
      .sort((a, b) => Number(elsewhere.has(a.account)) - Number(elsewhere.has(b.account)))
      .map(({ name }) => name)
      .join('、')
  }
  return new Map(
    groups.map((group) => {
      // A group with a key of its own yields false here, which the filter drops.
      const people = shared.has(keyOf(group)) && peopleIn(group)
      return [group.row.id, [group.orgName, people].filter(Boolean).join(' · ')]
    }),
  )
}
