import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueNotes } from '#people/roster/colleagueNotes.ts'
import { useColleagueHome } from '#people/roster/useColleagueNotes.ts'
import { repeated } from '#shared/text/repeated.ts'
import type { GroupAgent } from '../../data/groups/groupRecord.ts'
import { useIm } from '../../Im.ts'
import { useGroupInfo } from '../ChatContext.ts'

const nobody: readonly GroupAgent[] = []

/** What stands below the names of the group's AI colleagues: of several of one name also whose they are, and where. */
export function useAgentNotes() {
  const { ctl } = useIm()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const computerOf = useColleagueHome(ctl)
  const agents = useGroupInfo(({ agents }) => agents) ?? nobody
  return colleagueNotes(agents, ({ colleagueId, owner }) =>
    [distinctNameOf(owner), computerOf(colleagueId)].filter(Boolean).join(' · '),
  )
}

/** The same for one who isn't the only one of that name, and nothing for others. */
export function useAgentDistinction() {
  const agents = useGroupInfo(({ agents }) => agents) ?? nobody
  const noteOf = useAgentNotes()
  const shared = repeated(agents.map(({ name }) => name))
  return (id: string | undefined) => {
    const agent = agents.find(({ colleagueId }) => colleagueId === id)
    return agent && shared.has(agent.name) ? noteOf(agent) : ''
  }
}
