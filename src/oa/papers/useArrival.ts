import { useEffect, useEffectEvent } from 'react'
import { sameAccount } from '#shared/account/names.ts'
import type { OaPerson } from '#shared/office/members.ts'
import type { PaperDraft } from './keptPapers.ts'
import { hasArrived } from './sendOnce.ts'

interface Arrival {
  draft: PaperDraft
  isSending: boolean
  /** What is listed, of everybody. */
  rows: readonly (Parameters<typeof hasArrived>[1][number] & { author: OaPerson })[]
  me: string
}

/** Calls back once a draft that was sent in vain, as it seemed, is seen to be there. */
export function useArrival({ draft, isSending, me, rows }: Arrival, arrived: () => void) {
  const mine = rows.filter(({ author }) => sameAccount(author.username, me))
  const isThere = !isSending && hasArrived(draft, mine)
  const tell = useEffectEvent(arrived)
  useEffect(() => {
    if (isThere) tell()
  }, [isThere])
}
