/*
 * Turns a to-do's account key into a readable name: people go through the contact names, AI
 * colleagues through the open group's record.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { useIm } from '../../Im.ts'
import { useAgentDistinction } from './useAgentNotes.ts'
import { useGroup } from './useGroup.ts'

/** Names those whom a to-do reminds. */
export function useReminded() {
  const tr = useTr()
  const { distinctNameOf } = useContactNameResolver(useIm().ctl)
  const { info } = useGroup()
  const distinctionOf = useAgentDistinction()
  return (key: string) => {
    const colleagueId = colleagueOfAccount(key)
    if (colleagueId === undefined) return distinctNameOf(key)
    const name = info?.agents.find((agent) => agent.colleagueId === colleagueId)?.name
    const distinction = distinctionOf(colleagueId)
    // A colleague no longer in the group gets the general word; an empty distinction adds no
    // brackets, so a unique "Ada" stays "Ada".
    return (name || tr('AI同事')) + (distinction && ` (${distinction})`)
  }
}
