import { useSyncExternalStore } from 'react'

interface Readable<View> {
  subscribe: (listener: () => void) => () => void
  snapshot: () => View
}

/** What a store says now; with `pick` the component is drawn again only when that part of it changes. */
export function useStore<View>(store: Readable<View>): View
export function useStore<View, Part>(store: Readable<View>, pick: (view: View) => Part): Part
export function useStore<View>(store: Readable<View>, pick: (view: View) => unknown = (view) => view) {
  return useSyncExternalStore(store.subscribe, () => pick(store.snapshot()))
}
