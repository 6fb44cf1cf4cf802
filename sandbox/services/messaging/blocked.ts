import type { Account } from '../../core/account.ts'
import type { World } from '../../core/world.ts'
import { contactsOf } from '../people/state.ts'
import type { Chat } from './Chats.ts'

export const blocked = { error: '对方拒收了你的消息', code: 'blocked' }

/** Whether the other one in a direct chat wants nothing from an account. */
export const isBlocked = (world: World, { kind, members }: Chat, { name }: Account) =>
  kind === 'direct' &&
  members.some(({ username }) => {
    const other = world.accounts.get(username)
    return other !== undefined && contactsOf(other).blocked.has(name)
  })
