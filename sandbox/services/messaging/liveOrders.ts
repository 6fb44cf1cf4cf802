import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, object, optional, text } from '../../core/shape.ts'
import { chatsOf } from './Chats.ts'
import { react, readThrough } from './live.ts'
import { chatNamed } from './orders.ts'

/** What people do in a chat beside writing. */
export const liveOrders: Orders = {
  /** Lets somebody begin to write to the account, or in a group. */
  typing: order(
    object({ ...whose, from: text, conv: optional(text) }),
    (given, world) => {
      const from = accountOf(world, given.from)
      const chat = given.conv
        ? chatNamed(world, from, given.conv)
        : chatsOf(world).direct(accountOf(world, given.account), from)
      const others = chat.members.map(({ username }) => username).filter((name) => name !== from.name)
      chatsOf(world).tell(chat, 'typing', { from: from.name }, others)
    },
    { 'Lin types': { from: 'lin' } },
  ),

  /** Lets somebody read everything in a conversation. */
  read: order(object({ ...whose, from: text, conv: text }), (given, world) => {
    const from = accountOf(world, given.from)
    const chat = chatNamed(world, from, given.conv)
    readThrough(world, chat, from, chat.messages.at(-1)?.seq ?? 0)
  }),

  /** Lets somebody react to a message, or take that back. */
  react: order(object({ ...whose, from: text, conv: text, seq: count, emoji: text }), (given, world) => {
    const from = accountOf(world, given.from)
    react(world, chatNamed(world, from, given.conv), from, given)
  }),

  /** Takes somebody out of a conversation. */
  kick: order(object({ ...whose, conv: text, username: text }), (given, world) => {
    const { name } = accountOf(world, given.username)
    const chat = chatNamed(world, accountOf(world, given.username), given.conv)
    chatsOf(world).leave(chat, name)
    chatsOf(world).tell(chat, 'conv', {}, [name, ...chat.members.map(({ username }) => username)])
  }),
}
