/*
 * Turns a conversation's last message into the words of its row. lastMessageText chooses the text
 * by the message's type; chatPreview cuts it and adds the sender in groups, while privatePreview
 * returns it whole. The order of the checks in chatPreview matters, as the first that fits
 * decides.
 */
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { type ImConversation, isFileTransferChat, nameOfFace } from '#shared/im/conversations.ts'
import { renderGroupNotice } from '#shared/im/groupNotices.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { parseRecord } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { fileMessagePreview, messagePreviewText } from '#shared/im/previews.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import type { Translate } from '#shared/text/translate.ts'
import { isBlockedInGroup } from '../../chat/rows/rowKind.ts'

/**
 * Counted in code points, so that a cut never splits an emoji's surrogate pair.
 */
const longestPreview = 40

interface Around {
  me: string
  blocked: ReadonlySet<string>
  displayNameOf: (account: string) => string
  isBot: (account: string) => boolean
  tr: Translate
  now?: number
}

export interface ChatPreview {
  /** Who wrote it, in a group. */
  sender?: string
  /** The sender is a bot, which stands in place of the colon. */
  isBot?: boolean
  text: string
}

/** What a chat's row says of its last message. */
export function chatPreview(row: ImConversation, around: Around): ChatPreview {
  const { blocked, displayNameOf, isBot, me, tr } = around
  const { kind, last } = row
  if (!last) return { text: tr(isFileTransferChat(row) ? '文件仅保留3天，请及时下载保存' : '(还没有消息)') }
  // Expired media is asked about first, as its notice replaces whatever the type would say.
  const text = hasExpiredMedia(last, around.now)
    ? tr('文件已过期')
    : clipCodePoints(lastMessageText(last, around), longestPreview)
  const isNotice = ['system', 'revoke', 'revoked'].includes(last.type)
  // Notices leave before the check for blocked people, so they stay readable whoever caused them.
  if (kind !== 'group' || !last.sender || isNotice) return { text }
  const isBlocked = blocked.has(normalizeAccount(last.sender))
  if (isBlockedInGroup(last, { conv: row.id, isBlocked, me })) return { text: tr('已屏蔽的消息') }
  if (sameAccount(last.sender, me)) return { sender: tr('我'), text }
  // A name from the face profiles wins. Without one, “Mia” stays as written, while an account such
  // as agent:2 becomes the general name for an AI colleague.
  if (last.agent) {
    const sender = colleagueOfAccount(last.sender) === undefined ? last.sender : tr('AI同事')
    return { sender: nameOfFace(row, last.sender) ?? sender, text }
  }
  return { sender: displayNameOf(last.sender), isBot: !last.senderBot && isBot(last.sender), text }
}

/** What the row of a chat with an AI says of its last message; nobody else writes there, and it isn't cut. */
export const privatePreview = ({ last }: ImConversation, around: Pick<Around, 'displayNameOf' | 'tr'>) =>
  last ? lastMessageText(last, around) : ''

/**
 * Types without a case of their own are previewed from their body, and an empty result becomes a
 * general word for a message.
 */
function lastMessageText(
  last: ImMessage,
  { displayNameOf, now, tr }: Pick<Around, 'displayNameOf' | 'now' | 'tr'>,
) {
  const { agent, body, senderBot, type } = last
  switch (type) {
    case 'file':
      return fileMessagePreview(last, tr, now)
    case 'record':
      // Without a title the space after the label would be left over, so it is trimmed.
      return `${tr('[聊天记录]')} ${parseRecord(body, tr)?.title ?? ''}`.trimEnd()
    case 'code':
      return tr('[代码]')
    case 'location':
      return tr('[位置]')
    case 'system':
      return renderGroupNotice(body, displayNameOf) || tr('[消息]')
    case 'revoke':
    case 'revoked':
      return tr('[已撤回]')
  }
  return messagePreviewText(body, Boolean(agent || senderBot), tr) || tr('[消息]')
}
