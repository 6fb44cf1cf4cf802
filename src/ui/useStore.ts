import { useContext, useSyncExternalStore } from 'react'
import { PaneSightContext } from './layers/paneSight.ts'

interface Readable<View> {
  subscribe: (listener: () => void) => () => void
  snapshot: () => View
}

/**
 * What a store says now; with `pick` the component is drawn again only when that part of it changes. Out of sight
 * nothing is drawn until the pane is shown again, and then only what has changed.
 */
export function useStore<View>(store: Readable<View>): View
export function useStore<View, Part>(store: Readable<View>, pick: (view: View) => Part): Part
export function useStore<View>(store: Readable<View>, pick: (view: View) => unknown = (view) => view) {
  const sight = useContext(PaneSightContext)
  return useSyncExternalStore(sight.whileShown(store.subscribe), () => pick(store.snapshot()))
}
