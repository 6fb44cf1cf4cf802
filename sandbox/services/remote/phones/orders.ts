/*
 * Switches a phone online or offline by changing its entry in the list itself, which is where
 * Phones.open looks before it opens a conversation.
 */
import { computerOf, type Orders, order, which } from '../../../core/order.ts'
import { flag, object, ShapeError, text } from '../../../core/shape.ts'
import { phonesOf } from './phones.ts'

export const phoneControlOrders: Orders = {
  /** Connects a phone that a computer operates, or takes it away. */
  controlledPhone: order(
    object({ ...which, phone: text, online: flag }),
    ({ account, device, phone: id, online }, world) => {
      // The order's phone is compared with deviceId, not with label or name.
      const phone = phonesOf(computerOf(world, account, device)).list.find(({ deviceId }) => deviceId === id)
      if (!phone) throw new ShapeError(`there is no phone ${id}`)
      phone.online = online
    },
  ),
}
