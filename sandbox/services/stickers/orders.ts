import { type Orders, order } from '../../core/order.ts'
import { count, object } from '../../core/shape.ts'
import { catalogueOf } from './state.ts'

export const stickerOrders: Orders = {
  /** Takes a pack out of the catalogue, and tells all phones that it has changed. */
  dropStickerPack: order(object({ id: count }), ({ id }, world) => {
    const catalogue = catalogueOf(world)
    catalogue.packs = catalogue.packs.filter((pack) => pack.id !== id)
    catalogue.version++
    for (const account of world.accounts.values()) world.relay.push(account, { t: 'im', event: 'stickers' })
    return { version: catalogue.version }
  }),
}
