import type { ImMessage } from '#shared/im/messages.ts'
import { Store } from '#shared/Store.ts'

/** What can lie over a chat. A new one also needs its component in `ChatLayersHost`. */
export type ChatLayer =
  /** What can be done with a message. */
  { kind: 'actions'; message: ImMessage }

export type LayerOf<Kind extends ChatLayer['kind']> = Extract<ChatLayer, { kind: Kind }>

/** The sheets and pages over a chat, the newest last. They end with the visit. */
export class ChatLayers extends Store<{ open: readonly ChatLayer[] }> {
  constructor() {
    super({ open: [] })
  }

  /** Only one of each kind is open. */
  show = (layer: ChatLayer) => this.change({ open: [...this.#without(layer.kind), layer] })

  close = (kind: ChatLayer['kind']) => this.change({ open: this.#without(kind) })

  #without = (kind: ChatLayer['kind']) => this.snapshot().open.filter((layer) => layer.kind !== kind)
}
