/*
 * Registers the referral endpoints and an order that switches an account's two flags. The order
 * splits off the account and writes the rest onto the live record, so the next request sees the
 * change; it returns nothing.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, object, optional } from '../../core/shape.ts'
import type { Subject } from '../../core/subject.ts'
import { referralEndpoints } from './endpoints.ts'
import { referralOf } from './state.ts'

const referralOrders: Orders = {
  /** Whether an account takes part, and whether iPhones may show it. */
  referral: order(
    object({ ...whose, enabled: optional(flag), iosVisible: optional(flag) }),
    ({ account, ...changes }, world) => void Object.assign(referralOf(accountOf(world, account)), changes),
  ),
}

export const referral: Subject = {
  endpoints: [referralEndpoints],
  orders: [referralOrders],
}
