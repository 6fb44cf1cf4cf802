import { sameAccount } from '#shared/account/names.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'

export type RowKind = 'system' | 'withdrawn' | 'blocked' | 'message'

interface Around {
  conv: string
  me: string
  /** The user has blocked the sender. */
  isBlocked: boolean
}

/** Whether the user wrote it; an AI writes under its owner's account. */
export const isOwnMessage = ({ agent, sender }: Pick<ImMessage, 'agent' | 'sender'>, me: string) =>
  !agent && sameAccount(sender, me)

/** A person whom the user has blocked wrote it in a group, where nobody can keep them from writing. */
export const isBlockedInGroup = (message: ImMessage, { conv, isBlocked, me }: Around) =>
  isBlocked &&
  isGroupChat(conv) &&
  !(message.agent || message.bot || message.senderBot) &&
  !isOwnMessage(message, me)

/** As what a message stands in the thread; nothing for one that isn't drawn. */
export function rowKind(message: ImMessage, around: Around): RowKind | undefined {
  const { type } = message
  if (type === 'revoke') return undefined
  if (type === 'system') return 'system'
  if (type === 'revoked') return 'withdrawn'
  return isBlockedInGroup(message, around) ? 'blocked' : 'message'
}
