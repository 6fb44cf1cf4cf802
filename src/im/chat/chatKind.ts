import { isGroupChat, isPrivateAiChat, newChatPeer } from '#shared/im/conversationIds.ts'
import { type ImConversation, isFileTransferChat } from '#shared/im/conversations.ts'

/** With whom a chat is; almost everything on its page follows from that. */
export type ChatKind = 'group' | 'colleague' | 'assistant' | 'fileTransfer' | 'direct'

export function chatKindOf(conv: string, row: ImConversation | undefined): ChatKind {
  if (isGroupChat(conv)) return 'group'
  if (isPrivateAiChat(conv)) return conv.startsWith('p:') ? 'colleague' : 'assistant'
  return row && isFileTransferChat(row) ? 'fileTransfer' : 'direct'
}

/** The other person of a direct chat; empty in all others. */
export const directPeer = (conv: string, row: ImConversation | undefined): string =>
  chatKindOf(conv, row) === 'direct' && !row?.system ? (row?.peer ?? newChatPeer(conv) ?? '') : ''
