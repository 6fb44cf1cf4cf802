import type { ContactsView } from '#people/contacts/Contacts.ts'
import type { PeopleNames } from '#people/contacts/names.ts'
import { directoryIndex } from '#people/organisations/directoryIndex.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { memberCandidates } from '#shared/im/contacts.ts'
import type { NameEntry } from '#shared/names/matchRank.ts'
import type { OrgEntry } from '#shared/office/orgDirectory.ts'
import type { GroupCreationView } from '../../data/groups/GroupCreation.ts'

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
  /** What stands below a colleague's name. */
  colleagueNote: (colleague: AiColleague) => string
  chosen: Pick<GroupCreationView, 'agents' | 'members'>
}

/** Everybody who can be chosen, each once. */
export function groupCandidates(sources: Sources) {
  const { chosen, colleagueNote, colleagues, contacts, me, names, orgs } = sources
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
    const { deptName, hasDouble, jobTitle, orgName, realName } = identity ?? {}
    const name = names.displayNameOf(account)
    return {
      kind: 'person',
      id: account,
      name,
      note: (!deptName && !jobTitle && !hasDouble && orgName) || names.subtitleOf(account),
      names: [account, name, realName],
      literal: [deptName, jobTitle],
    }
  })
  const agents = colleagues.map((colleague): Candidate => {
    const { avatar, id, name, title } = colleague
    return { kind: 'agent', id, name, note: colleagueNote(colleague), avatar, names: [name, title] }
  })
  const offered = new Set([...accounts, ...bots, ...colleagues.map(({ id }) => id)])
  const gone = (kind: Candidate['kind'], ids: ReadonlySet<string>) =>
    [...ids].flatMap((id): Candidate[] => {
      // What an AI colleague was called nobody knows any more.
      const name = kind === 'agent' ? '' : names.displayNameOf(id)
      return offered.has(id) ? [] : [{ kind, id, name, names: [name] }]
    })
  return {
    /** Chosen earlier, and not to be had since: they are there to be left out. */
    gone: [...gone('person', chosen.members), ...gone('agent', chosen.agents)],
    people,
    agents,
    bots: bots.map((name): Candidate => ({ kind: 'bot', id: name, name, names: [name] })),
  }
}
