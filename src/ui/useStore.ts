import { useContext, useSyncExternalStore } from 'react'
import { PaneActiveContext } from './layers/back.ts'

interface Readable<View> {
  subscribe: (listener: () => void) => () => void
  snapshot: () => View
}

const unheard = () => () => {}

/**
 * What a store says now; with `pick` the component is drawn again only when that part of it changes. Out of sight
 * nothing is drawn until the pane is shown again.
 */
export function useStore<View>(store: Readable<View>): View
export function useStore<View, Part>(store: Readable<View>, pick: (view: View) => Part): Part
export function useStore<View>(store: Readable<View>, pick: (view: View) => unknown = (view) => view) {
  const shown = useContext(PaneActiveContext)
  return useSyncExternalStore(shown ? store.subscribe : unheard, () => pick(store.snapshot()))
}
