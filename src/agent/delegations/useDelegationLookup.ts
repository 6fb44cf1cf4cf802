import { createContext, useContext, useEffect } from 'react'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { type DelegationStore, mergeDelegationLookup, noDelegations } from './DelegationStore.ts'
import { isDelegationActive } from './delegation.ts'

const unreachable = { ...noDelegations, isStale: true }

/** Where a conversation's cards read; a screen that has no account to ask says so. */
export const DelegationStoreContext = createContext<Pick<DelegationStore, 'snapshot' | 'subscribe' | 'want'>>(
  {
    subscribe: () => () => {},
    snapshot: () => unreachable,
    want: () => () => {},
  },
)

/** How a delegation stands, and the time, which goes on as long as it does. */
export function useDelegationLookup(id: string) {
  const store = useContext(DelegationStoreContext)
  const lookup = mergeDelegationLookup(useStore(store), id)
  useEffect(() => (id ? store.want(id) : undefined), [store, id])
  const isGoingOn = lookup.state === 'found' && !lookup.stale && isDelegationActive(lookup.record)
  return { lookup, now: useNow(1000, isGoingOn) }
}
