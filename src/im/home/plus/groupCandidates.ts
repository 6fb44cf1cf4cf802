import type { ContactsView } from '#people/contacts/Contacts.ts'
import type { PeopleNames } from '#people/contacts/names.ts'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { memberCandidates } from '#shared/im/contacts.ts'
import type { NameEntry } from '#shared/names/matchRank.ts'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'

/** Somebody who can be in a new group. */
export interface Candidate extends NameEntry {
  kind: 'person' | 'agent' | 'bot'
  /** The account, the colleague's id or the bot's name. */
  id: string
  name: string
  /** The second line. */
  note?: string
  avatar?: string
}

interface Sources {
  me: string
  contacts: Pick<ContactsView, 'bots' | 'friends'>
  orgs: readonly OrgEntry[]
  names: PeopleNames
  colleagues: readonly AiColleague[]
}

/** Everybody who can be chosen, each once. */
export function groupCandidates({ colleagues, contacts, me, names, orgs }: Sources) {
  const { identities } = directoryIndex(orgs)
  const bots = contacts.bots.map(({ name }) => name)
  const accounts = memberCandidates(
    me,
    contacts.friends.map(({ username }) => username),
    orgs,
    bots,
  )
  const people = accounts.map((account): Candidate => {
    const identity = identities.get(normalizeAccount(account))
    const { deptName, jobTitle, orgName, realName } = identity ?? {}
    const name = names.displayNameOf(account)
    return {
      kind: 'person',
      id: account,
      name,
      note: [deptName, jobTitle].filter(Boolean).join(' · ') || orgName,
      names: [account, name, realName],
      literal: [deptName, jobTitle],
    }
  })
  const agents = colleagues.map(({ avatar, id, name, title }): Candidate => {
    return { kind: 'agent', id, name, note: title, avatar, names: [name, title] }
  })
  return {
    people,
    agents,
    bots: bots.map((name): Candidate => ({ kind: 'bot', id: name, name, names: [name] })),
  }
}
