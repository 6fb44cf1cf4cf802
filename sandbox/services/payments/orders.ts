/*
 * Lets whoever controls the sandbox play the payment providers: one order opens or closes the ways
 * to pay, the other reports a new status for a WeChat order. Both write to the payments state that
 * the endpoints read, so a change counts from the next request on.
 */
import { type Orders, order } from '../../core/order.ts'
import { flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { paymentsOf, settleOrder } from './state.ts'

export const paymentOrders: Orders = {
  /** Opens and closes the roads of payment. */
  payments: order(
    object({ card: optional(flag), wechat: optional(flag) }),
    ({ card, wechat }, world) => {
      const payments = paymentsOf(world)
      // With ?? a field that was left out keeps its old value, while an explicit false still
      // closes the road.
      payments.card = card ?? payments.card
      payments.wechat = wechat ?? payments.wechat
    },
    { 'Close card checkout': { card: false }, 'Close WeChat Pay': { wechat: false } },
  ),

  /** What WeChat tells the relay of an order. */
  wechatOrder: order(
    object({ id: text, status: oneOf('pending', 'paid', 'closed', 'refunded') }),
    ({ id, status }, world) => {
      const found = paymentsOf(world).orders.find((candidate) => candidate.id === id)
      if (!found) throw new ShapeError(`there is no order ${id}`)
      // The status goes through settleOrder rather than being set here, because that is where the
      // credits are added.
      settleOrder(found, status)
    },
  ),
}
