import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { object } from '../../core/shape.ts'
import { claimWorkspace } from './state.ts'

export const cloudOrders: Orders = {
  /** Gives the account an assistant in the cloud. */
  cloud: order(
    object(whose),
    ({ account }, world) => claimWorkspace(accountOf(world, account), world).row(),
    { 'Give a cloud assistant': {} },
  ),
}
