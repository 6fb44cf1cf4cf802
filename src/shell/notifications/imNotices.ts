import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { approvalTag } from '#shared/im/noticeTags.ts'
import type { Translate } from '#shared/text/translate.ts'

/** A local notification: the tag replaces and withdraws it, the route is where a tap leads. */
export interface Notice {
  title: string
  body: string
  tag: string
  route: string
}

/** What decides whether something deserves a notification. */
export interface ImSurroundings {
  /** The app is not on screen. */
  hidden: boolean
  username: string
  isConvMuted(conv: string): boolean
  isBlockedAccount(username: string): boolean
  convLabelOf(conv: string): string
  /** How the user calls somebody. */
  nameOf(username: string): string
  /** The conversation had its notification a moment ago. */
  isRecent(conv: string): boolean
  tr: Translate
}

interface ImOutcome {
  notice?: Notice
  /** The tag of a notification that has become pointless. */
  withdraw?: string
  /** Someone who asks to become a friend. */
  friendRequest?: string
}

export const messageTag = (conv = '') => `im-${conv}`
export const friendRequestTag = (username: string) => `im-friend-request-${username}`

const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ')

/** What one event of the user's messaging leads to. */
export function imOutcome(event: ImEvent, around: ImSurroundings): ImOutcome {
  const { event: name, conv, from, request } = event
  const { hidden, tr } = around
  switch (name) {
    case 'agent-approval': {
      if (!conv || !hidden) return {}
      const notice = {
        title: tr('有人想请你的 AI 同事帮忙'),
        body: tr('点开看看,同意后她才会开工'),
        tag: approvalTag(conv),
        route: `im:${conv}`,
      }
      return { notice }
    }
    case 'agent-status':
      return conv ? { withdraw: approvalTag(conv) } : {}
    case 'friend':
      return request && from ? { friendRequest: from } : {}
    case 'message':
      return deservesNotice(event, around) ? { notice: messageNotice(event, around) } : {}
  }
  return {}
}

function deservesNotice(event: ImEvent, around: ImSurroundings) {
  const { conv = '', from, sys, privateMessage, mentioned, completion } = event
  if (!around.hidden || completion?.kind === 'im-agent' || (sys && !privateMessage)) return false
  if (from && (normalizeAccount(from) === around.username || around.isBlockedAccount(from))) return false
  return mentioned || (!around.isConvMuted(conv) && !around.isRecent(conv))
}

function messageNotice(
  { conv = '', from, privateMessage, mentioned }: ImEvent,
  { convLabelOf, nameOf, tr }: ImSurroundings,
): Notice {
  const label = convLabelOf(conv)
  const writer = from && nameOf(from)
  const place = { tag: messageTag(conv), route: `im:${conv}` }
  if (mentioned)
    return { title: joined(tr('有人@你'), label), body: tr('在群里@了你,点开查看').trim(), ...place }
  const title = writer ? joined(writer, label === writer ? '' : label) : joined(tr('AI同事'), label)
  return {
    title,
    body: tr(from || privateMessage ? '发来新消息,点开查看' : '在群里回帖了,点开查看'),
    ...place,
  }
}

/** For messages that arrived while no event reached the app; `before` is the count of the last look. */
export function unreadNotice(
  row: Pick<ImConversation, 'atMe' | 'id' | 'muted' | 'unread'>,
  before: number,
  around: ImSurroundings,
): Notice | undefined {
  const { id, atMe, muted, unread } = row
  if (!around.hidden || (muted && !atMe) || unread <= before || around.isRecent(id)) return undefined
  const { convLabelOf, tr } = around
  const place = { tag: messageTag(id), route: `im:${id}` }
  return atMe
    ? { title: joined(tr('有人@你'), convLabelOf(id)), body: tr('在群里@了你,点开查看').trim(), ...place }
    : { title: convLabelOf(id) || 'Pemberlo', body: tr('发来新消息,点开查看'), ...place }
}

export const friendRequestNotice = (username: string, name: string, tr: Translate): Notice => ({
  title: name,
  body: tr('对方申请加你为好友 —— 去通讯录处理'),
  tag: friendRequestTag(username),
  route: 'im:contacts',
})
