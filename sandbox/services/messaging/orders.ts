import type { Account } from '../../core/account.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, listOf, object, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from './Chats.ts'

export const messagingOrders: Orders = {
  /** Lets somebody write to the account, or in a group that both are in. */
  message: order(
    object({ ...whose, from: text, text, conv: optional(text) }),
    (given, world) => {
      const account = accountOf(world, given.account)
      const from = accountOf(world, given.from)
      const chat = given.conv ? chatNamed(world, from, given.conv) : chatsOf(world).direct(account, from)
      const { seq } = chatsOf(world).post(chat, { sender: from.name, body: given.text })
      return { conv: chat.id, seq }
    },
    { 'A message from Lin': { from: 'lin', text: '到哪了？' } },
  ),

  /**
   * Puts the account into a new group, be it an organisation's. The first of the others owns it, and may open it with some
   * words.
   */
  group: order(
    object({ ...whose, title: text, members: listOf(text), org: optional(text), text: optional(text) }),
    (given, world) => {
      const names = [...given.members, given.account].map((name) => accountOf(world, name).name)
      const chat = chatsOf(world).group(names, { title: given.title, orgId: given.org ?? '' })
      if (given.text) chatsOf(world).post(chat, { sender: names[0]!, body: given.text })
      chatsOf(world).tell(chat, 'conv')
      return { conv: chat.id }
    },
    { 'A new group': { title: '周五聚餐', members: ['lin', 'chen', 'yuan'] } },
  ),

  /** Lets the others in a conversation write a lot at once. */
  messages: order(object({ ...whose, conv: text, count }), (given, world) => {
    const account = accountOf(world, given.account)
    const chat = chatNamed(world, account, given.conv)
    const others = chat.members.map(({ username }) => username).filter((name) => name !== account.name)
    chatsOf(world).postMany(chat, others, given.count)
    return { seq: chat.messages.at(-1)!.seq }
  }),

  /** Puts the account into many groups with a few messages each. */
  chats: order(object({ ...whose, count, messages: count }), (given, world) => {
    const names = ['lin', accountOf(world, given.account).name]
    return Array.from({ length: given.count }, (_, at) => {
      const chat = chatsOf(world).group(names, { title: `群 ${at + 1}` })
      if (given.messages) chatsOf(world).postMany(chat, ['lin'], given.messages)
      return chat.id
    })
  }),

  /** Breaks the relay's copy of a message. */
  damage: order(object({ ...whose, conv: text, seq: count }), (given, world) => {
    const { messages } = chatNamed(world, accountOf(world, given.account), given.conv)
    const message = messages.find(({ seq }) => seq === given.seq)
    if (!message) throw new ShapeError(`${given.conv} has no message ${given.seq}`)
    message.damaged = true
  }),
}

/** A conversation in which an account takes part. */
export function chatNamed(world: World, account: Account, id: string) {
  const chat = chatsOf(world).find(id, account)
  if (!chat) throw new ShapeError(`${account.name} is in no conversation ${id}`)
  return chat
}
