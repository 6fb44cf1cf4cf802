import { createContext, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AttentionEntry } from '#shared/hosts/elsewhereAttentionEntries.ts'
import type { MenuItem } from '../kit/Menu.tsx'

/** The requests of all assistants that wait for the user. */
export interface AttentionInbox {
  count: number
  entries: readonly AttentionEntry[]
  open: () => void
}

export const AttentionInboxContext = createContext<AttentionInbox | undefined>(undefined)

/** The way to the inbox in a menu; none where there is no inbox. */
export function useAttentionMenuItem(): MenuItem | undefined {
  const tr = useTr()
  const inbox = useContext(AttentionInboxContext)
  return inbox && { label: tr('待处理'), icon: 'todo', count: inbox.count, onSelect: inbox.open }
}
