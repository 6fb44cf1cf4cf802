import type { Account } from '../../core/account.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { listOf, object, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from './Chats.ts'

export const messagingOrders: Orders = {
  /** Lets somebody write to the account, or in a group that both are in. */
  message: order(
    object({ ...whose, from: text, text, conv: optional(text) }),
    (given, world) => {
      const account = accountOf(world, given.account)
      const from = accountOf(world, given.from)
      const chat = given.conv ? groupOf(world, from, given.conv) : chatsOf(world).direct(account, from)
      const { seq } = chatsOf(world).post(chat, { sender: from.name, body: given.text })
      return { conv: chat.id, seq }
    },
    { 'A message from Lin': { from: 'lin', text: '到哪了？' } },
  ),

  /** Puts the account into a new group, which the first of the others owns. */
  group: order(
    object({ ...whose, title: text, members: listOf(text) }),
    (given, world) => {
      const names = [...given.members, given.account].map((name) => accountOf(world, name).name)
      return { conv: chatsOf(world).group(names, { title: given.title }).id }
    },
    { 'A new group': { title: '周五聚餐', members: ['lin', 'chen', 'yuan'] } },
  ),
}

function groupOf(world: World, account: Account, id: string) {
  const chat = chatsOf(world).find(id, account)
  if (!chat) throw new ShapeError(`${account.name} is in no conversation ${id}`)
  return chat
}
