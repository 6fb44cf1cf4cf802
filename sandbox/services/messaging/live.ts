/*
 * Changes a chat's reactions and read marks in place, then passes the news on through
 * `chatsOf(world)`. The change comes first, so whoever fetches the chat upon the news finds it
 * there.
 */
import type { Account } from '../../core/account.ts'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf, memberOf } from './Chats.ts'

/** The same reaction again takes it back. */
export function react(
  world: World,
  chat: Chat,
  { name }: Account,
  { emoji, seq }: { emoji: string; seq: number },
) {
  const isSame = (other: Chat['reactions'][number]) =>
    other.seq === seq && other.emoji === emoji && other.username === name
  chat.reactions = chat.reactions.some(isSame)
    ? chat.reactions.filter((other) => !isSame(other))
    : [...chat.reactions, { seq, emoji, username: name }]
  chatsOf(world).tell(chat, 'react', { seq })
}

/** Everybody in a conversation hears when somebody has read on. */
export function readThrough(world: World, chat: Chat, account: Account, seq: number) {
  const member = memberOf(chat, account)
  // A read mark only moves forward: at 5, a call with 3 or 5 changes nothing and tells nobody,
  // while 6 is stored.
  if (member.readSeq >= seq) return
  member.readSeq = seq
  chatsOf(world).tell(chat, 'conv')
}
