import type { ComponentType } from 'react'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import type { ChatLayer, LayerOf } from './ChatLayers.ts'

export interface LayerProps<Kind extends ChatLayer['kind']> {
  layer: LayerOf<Kind>
  onClose: () => void
}

/** Their components, loaded when first needed. */
const components: { [Kind in ChatLayer['kind']]?: ComponentType<LayerProps<Kind>> } = {}

/** Draws what lies over the chat. */
export function ChatLayersHost() {
  const { layers } = useVisit()
  const { open } = useStore(layers)
  return open.map((layer) => {
    const Component = components[layer.kind] as ComponentType<LayerProps<ChatLayer['kind']>> | undefined
    return Component && <Component key={layer.kind} layer={layer} onClose={() => layers.close(layer.kind)} />
  })
}
