/*
 * Decides which actions a pressed message offers. actionsFor works out once whether the message
 * holds a file, has expired or is local, then filters four fixed tables by those facts and returns
 * a list for each. Nothing is carried out here: run only names a method of MessageActs, for the
 * caller to invoke. The order within a table is the order in its list.
 */
import { isLocalFileId } from '#files/relay/chatFiles.ts'
import { canForward } from '#forward/canForward.ts'
import { isReportableMessage } from '#people/reports/reports.ts'
import { sameAccount } from '#shared/account/names.ts'
import { imageExtPattern } from '#shared/files/mediaTypes.ts'
import { type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { selectableMessageText } from '#shared/im/previews.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { isSelectable } from './isSelectable.ts'
import type { MessageActs } from './MessageActs.ts'
import { wordsOf } from './messageWords.ts'

/** So long a message can be taken back. */
export const revokeWindowMs = 120_000

/** The message under the finger, and what decides on its actions. */
export interface Pressed {
  message: ImMessage
  conv: string
  me: string
  /**
   * Both the expiry of media and the time left to withdraw are measured against this one moment.
   */
  now: number
  /** When this phone has sent it, by the same clock as `now`. */
  sentAt?: number | undefined
  isGroup: boolean
  /** The finger lay on a word. */
  hasWords: boolean
  /** It lay on a link. */
  hasLink: boolean
}

interface Known extends Pressed {
  /**
   * Undefined unless the type is file. The actions on files test this field, and copying picks its
   * label by it.
   */
  file: ImFileBody | undefined
  isExpired: boolean
  /** It is on its way, or never arrived. */
  isLocal: boolean
}

interface MessageAction {
  icon: IconName
  label: (pressed: Known) => string
  applies?: (pressed: Known) => boolean
  /**
   * Only methods of MessageActs that can be called without arguments fit, so renaming one, or
   * giving it a required parameter, fails the type check in the tables.
   */
  run: keyof {
    [Name in keyof MessageActs as MessageActs[Name] extends () => unknown ? Name : never]: unknown
  }
  danger?: boolean
}

/** A group keeps what it makes, but not what is gone or never arrived. */
const canBeResult = ({ isExpired, isGroup, isLocal, message: { seq, type = 'text' } }: Known) =>
  isGroup && seq > 0 && !isLocal && !isExpired && ['text', 'code', 'file'].includes(type)

const hasText = ({ message }: Known) => selectableMessageText(message) !== undefined

/**
 * Quoting and copying have no test of their own, so they are offered even for a message on its
 * way.
 */
const first: readonly MessageAction[] = [
  { icon: 'quote', label: () => '引用', run: 'quoteMessage' },
  { icon: 'forward', label: () => '转发', run: 'forward', applies: ({ message }) => canForward(message) },
  { icon: 'copy', label: ({ file }) => (file ? '复制文件名' : '复制'), run: 'copy' },
]

const second: readonly MessageAction[] = [
  {
    icon: 'pencil',
    label: ({ isGroup }) => (isGroup ? '划词' : '划词引用'),
    run: 'pickWords',
    applies: ({ hasWords }) => hasWords,
  },
  { icon: 'briefcase', label: () => '加入成果', run: 'addToResults', applies: canBeResult },
]

const more: readonly MessageAction[] = [
  { icon: 'book', label: () => '保存到笔记本', run: 'saveToNotebook', applies: hasText },
  {
    icon: 'globe',
    label: () => '将链接加入成果',
    run: 'addLinkToResults',
    applies: (known) => known.hasLink && canBeResult(known),
  },
  {
    icon: 'drive',
    label: () => '添加到我的云盘',
    run: 'addToDrive',
    // Stricter than saving, which needs only a file that hasn't expired: a file of a message still
    // on its way can be saved, but not added to the drive.
    applies: ({ file, isExpired, isLocal, message }) =>
      file !== undefined && !isLocal && !isExpired && !isLocalFileId(file.fileId) && message.seq > 0,
  },
  {
    icon: 'download',
    label: () => '保存',
    run: 'save',
    applies: ({ file, isExpired }) => file !== undefined && !isExpired,
  },
  {
    icon: 'smile',
    label: () => '收藏为表情',
    run: 'keepAsSticker',
    // Voice is ruled out whatever the name says. Otherwise the sticker mark or an image extension
    // is enough: 山.jpg passes without the mark.
    applies: ({ file, isExpired, isLocal }) =>
      file !== undefined &&
      !isLocal &&
      !isExpired &&
      !file.voice &&
      (file.sticker === true || imageExtPattern.test(file.name)),
  },
  { icon: 'menu', label: () => '选择文字', run: 'selectText', applies: hasText },
  { icon: 'sparkles', label: () => '大爆炸', run: 'explode', applies: hasText },
  {
    icon: 'speaker',
    label: () => '朗读',
    run: 'readAloud',
    // Files need their own test, because wordsOf gives them words too, such as [周报.md], and those
    // aren't blank.
    applies: ({ message }) => message.type !== 'file' && !isBlank(wordsOf(message)),
  },
  {
    icon: 'robot',
    label: () => '转发给 AI',
    run: 'forwardToAi',
    applies: ({ message }) => canForward(message),
  },
]

/** What is done with messages as such, not with what they say. */
const managing: readonly MessageAction[] = [
  { icon: 'todo', label: () => '多选', run: 'select', applies: ({ message }) => isSelectable(message) },
  {
    icon: 'flag',
    label: () => '举报',
    run: 'report',
    // local goes in as the boolean worked out in actionsFor, not as the message's own value, such
    // as 'sending'.
    applies: ({ conv, isLocal, me, message: { agent, bot, sender, senderBot, seq, type } }) =>
      isReportableMessage({ agent, bot, sender, senderBot, seq, type, local: isLocal }, me, conv),
  },
  { icon: 'trash', label: () => '删除(仅自己可见)', run: 'deleteForMe', danger: true },
  {
    icon: 'undo',
    label: () => '撤回',
    run: 'withdraw',
    // Without sentAt, the message's own at counts. The limit itself is excluded: 119,999 ms after
    // sending, the message can still be withdrawn, at 120,000 no longer.
    applies: ({ isLocal, me, message: { agent, at, sender }, now, sentAt = at }) =>
      !isLocal && !agent && sameAccount(sender, me) && now - sentAt < revokeWindowMs,
  },
]

/** The actions for a message: three at hand, some in a list, the rest in two groups on a second page. */
export function actionsFor(pressed: Pressed) {
  const { message, now } = pressed
  const known: Known = {
    ...pressed,
    file: message.type === 'file' ? parseFileBody(message.body) : undefined,
    isExpired: hasExpiredMedia(message, now),
    isLocal: message.local !== undefined,
  }
  // An action without applies yields undefined, which ?? turns into true, while a false stays
  // false. Labels are settled here, so callers get plain strings instead of functions.
  const fitting = (actions: readonly MessageAction[]) =>
    actions
      .filter(({ applies }) => applies?.(known) ?? true)
      .map(({ danger, icon, label, run }) => ({ danger, icon, label: label(known), run }))
  return { first: fitting(first), second: fitting(second), more: fitting(more), managing: fitting(managing) }
}

/**
 * The four lists share one element type, so taking it from first serves for the others as well.
 */
export type OfferedAction = ReturnType<typeof actionsFor>['first'][number]
