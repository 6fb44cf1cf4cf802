import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { repeated } from '#shared/text/repeated.ts'
import { useIm } from '../../Im.ts'
import { useGroup } from './useGroup.ts'

/** Names those whom a to-do reminds. */
export function useReminded() {
  const tr = useTr()
  const { displayNameOf, distinctNameOf } = useContactNameResolver(useIm().ctl)
  const { info } = useGroup()
  const namesakes = repeated((info?.agents ?? []).map(({ name }) => name))
  return (key: string) => {
    const colleagueId = colleagueOfAccount(key)
    if (colleagueId === undefined) return distinctNameOf(key)
    const { name, owner = '' } = info?.agents.find((agent) => agent.colleagueId === colleagueId) ?? {}
    if (!name) return tr('AI同事')
    return namesakes.has(name) ? `${name} (${displayNameOf(owner)})` : name
  }
}
