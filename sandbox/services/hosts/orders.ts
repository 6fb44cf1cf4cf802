import { computerOf, type Orders, order, which } from '../../core/order.ts'
import { flag, object, optional, text } from '../../core/shape.ts'

export const hostOrders: Orders = {
  /** Takes a computer off the line or back on it. */
  online: order(
    object({ ...which, online: flag }),
    ({ account, device, online }, world) => computerOf(world, account, device).change({ online }),
    {
      'Studio Mac offline': { device: 'pc-studio', online: false },
      'Studio Mac online': { device: 'pc-studio', online: true },
    },
  ),

  rename: order(object({ ...which, name: text }), ({ account, device, name }, world) =>
    computerOf(world, account, device).change({ name }),
  ),

  /** Lets a computer answer a method with this error, or carry it out again when none is given. */
  refuse: order(
    object({ ...which, method: text, error: optional(text) }),
    ({ account, device, method, error }, world) => {
      const { refusals } = computerOf(world, account, device)
      if (error) refusals.set(method, error)
      else refusals.delete(method)
    },
  ),
}
