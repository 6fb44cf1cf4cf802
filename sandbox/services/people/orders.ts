/*
 * Resolves the two user names of an order to accounts and hands them to askFriendship, with `from`
 * as the one who asks and `account` as the one who is asked.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anyText, object, optional, text } from '../../core/shape.ts'
import { askFriendship } from './state.ts'

export const peopleOrders: Orders = {
  /** Lets somebody ask the account for friendship. */
  befriend: order(
    object({ ...whose, from: text, text: optional(anyText) }),
    (given, world) =>
      askFriendship(world, accountOf(world, given.from), accountOf(world, given.account), given.text),
    { 'A request for friendship': { from: 'zhou', text: '我是人事部的周敏' } },
  ),
}
