import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { useIm } from '../../Im.ts'
import { useGroup } from './useGroup.ts'

/** Names those whom a to-do reminds. */
export function useReminded() {
  const tr = useTr()
  const { distinctNameOf } = useContactNameResolver(useIm().ctl)
  const { info } = useGroup()
  return (key: string) => {
    const colleagueId = colleagueOfAccount(key)
    if (colleagueId === undefined) return distinctNameOf(key)
    return info?.agents.find((agent) => agent.colleagueId === colleagueId)?.name || tr('AI同事')
  }
}
