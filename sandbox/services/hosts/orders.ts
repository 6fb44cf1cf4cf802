import { accountOf, computerOf, type Orders, order, which } from '../../core/order.ts'
import { flag, object, oneOf, optional, text } from '../../core/shape.ts'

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

  /** Gives the account one more computer. */
  computer: order(
    object({
      ...which,
      name: text,
      version: text,
      platform: oneOf('darwin', 'win32', 'linux'),
      old: optional(flag),
    }),
    ({ account, ...traits }, world) => {
      world.addComputer(accountOf(world, account), traits)
      world.relay.sendHosts(accountOf(world, account))
    },
    {
      'Add a Windows computer': {
        device: 'pc-windows',
        name: 'Office PC',
        version: '3.2.0',
        platform: 'win32',
      },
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
