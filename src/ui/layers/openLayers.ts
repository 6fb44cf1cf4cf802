import { useContext, useLayoutEffect } from 'react'
import { Store } from '#shared/Store.ts'
import { useStore } from '../useStore.ts'
import { PaneActiveContext } from './back.ts'

export type LayerKind =
  /** Dims the page, which stays in sight around it. */
  | 'sheet'
  /** Covers the page with everything beside it. */
  | 'page'
  /** Covers the page, but not the rail beside it. */
  | 'column'
  /** Slides over the page, which goes with all its bars. */
  | 'floor'
  | 'menu'

export interface OpenLayer {
  readonly kind: LayerKind
}

/** Everything that lies over the page, the top one last. The system's bars, haptics and the pet go by it. */
class OpenLayers extends Store<{ layers: readonly OpenLayer[] }> {
  constructor() {
    super({ layers: [] })
  }

  add(layer: OpenLayer) {
    this.#set([...this.snapshot().layers, layer])
    return () => this.#set(this.snapshot().layers.filter((other) => other !== layer))
  }

  #set(layers: readonly OpenLayer[]) {
    const { dataset } = document.documentElement
    if (layers.some(isModal)) dataset.duoNavigationModal = '1'
    else delete dataset.duoNavigationModal
    this.change({ layers })
  }
}

const isModal = ({ kind }: OpenLayer) => kind === 'page' || kind === 'sheet'

export const openLayers = new OpenLayers()

/** Whether something lies over the page that leaves nothing of it to see. */
export const isPageCovered = () =>
  openLayers.snapshot().layers.some(({ kind }) => kind !== 'sheet' && kind !== 'menu')

export const useAnyLayerOpen = () => useStore(openLayers, ({ layers }) => layers.length > 0)
export const useAnyModalOpen = () => useStore(openLayers, ({ layers }) => layers.some(isModal))

/** Tells the app of something that lies over the page while `open` and the pane around the caller is shown. */
export function useOpenLayer(kind: LayerKind, { open = true } = {}) {
  const shown = useContext(PaneActiveContext) && open
  useLayoutEffect(() => (shown ? openLayers.add({ kind }) : undefined), [shown, kind])
}
