import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { count, digits, flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { privateRuntime } from '../agentTasks/runtime.ts'
import { blocked } from './blocked.ts'
import { type Chat, chatsOf, type Message, memberOf, messagesFor } from './Chats.ts'
import { react } from './live.ts'
import { conversationRow, isListed, marksOf, unlist } from './rows.ts'
import { sendMessage } from './send.ts'
import { sendArgs } from './sendArgs.ts'

const revocableMs = 2 * 60_000
const longestPage = 200
const place = { conv: text, seq: count }

export const messagingEndpoints: Endpoints = {
  'GET /app/im/conversations': signedIn(
    { query: object({ private: optional(oneOf('1')), activityVersion: optional(oneOf('3')) }) },
    ({ account, query, world }) => {
      if (query.private !== undefined && query.activityVersion === undefined)
        throw new ShapeError('query.activityVersion belongs to query.private')
      chatsOf(world).self(account)
      return {
        conversations: chatsOf(world)
          .of(account)
          .filter((chat) => isListed(account, chat) && (query.private || !chat.assistant))
          .map((chat) => ({
            ...conversationRow(world, account, chat),
            ...(chat.assistant && {
              privateActivity: { runtime: privateRuntime(chat, world.clock.now()) },
            }),
          }))
          .sort((a, b) => (b.last?.at ?? 0) - (a.last?.at ?? 0)),
      }
    },
  ),

  'GET /app/im/pull': signedIn(
    { query: object({ conv: text, since: optional(digits), before: optional(digits), limit: digits }) },
    (visit) => {
      const { conv, since, before, limit } = visit.query
      if ((since === undefined) === (before === undefined))
        throw new ShapeError('query must have either since or before')
      if (limit < 1 || limit > longestPage) throw new ShapeError(`query.limit must be 1 to ${longestPage}`)
      const { member, messages } = seenBy(visit, conv)
      const rows =
        before === undefined
          ? messages.filter(({ seq }) => seq > since!).slice(0, limit)
          : messages.filter(({ seq }) => seq < before).slice(-limit)
      return { messages: messagesFor(member, rows), latest: latestOf(chatOf(visit, conv)) }
    },
  ),

  /** Pictures before a message, for the viewer. */
  'GET /app/im/media': signedIn(
    { query: object({ conv: text, before: digits, limit: digits, kind: oneOf('image') }) },
    (visit) => {
      const { before, conv, limit } = visit.query
      const { messages } = seenBy(visit, conv)
      const earlier = messages.filter((message) => message.seq < before && isPicture(message))
      const page = earlier.slice(-limit)
      const hasMore = page.length < earlier.length
      return { messages: page, hasMore, ...(hasMore && { nextBefore: page[0]!.seq }) }
    },
  ),

  /** Deletes a message for whoever asks, on all their devices. */
  'POST /app/im/hide': signedIn({ body: object(place) }, (visit) => {
    const { account, body, world } = visit
    const chat = chatOf(visit, body.conv)
    if (!chat.messages.some(({ seq }) => seq === body.seq))
      throw new ShapeError(`${chat.id} has no message ${body.seq}`)
    memberOf(chat, account).hidden.add(body.seq)
    chatsOf(world).tell(chat, 'hide', { seq: body.seq }, [account.name])
    return { ok: true }
  }),

  'POST /app/im/send': signedIn({ body: sendArgs }, ({ account, body, world }) => {
    const sent = sendMessage(world, account, body)
    if ('error' in sent) throw new Decline(sent === blocked ? 403 : 404, sent.error, sent.code)
    return sent
  }),

  'POST /app/im/read': signedIn({ body: object(place) }, (visit) => {
    const { account, body, world } = visit
    const chat = chatOf(visit, body.conv)
    const member = memberOf(chat, account)
    const marks = marksOf(account, chat)
    if (body.seq > latestOf(chat)) throw new ShapeError(`${chat.id} has no message ${body.seq}`)
    if (body.seq <= member.readSeq && !marks.unreadMark) return { ok: true }
    member.readSeq = Math.max(member.readSeq, body.seq)
    marks.unreadMark = false
    chatsOf(world).tell(chat, 'conv')
    return { ok: true }
  }),

  'POST /app/im/typing': signedIn({ body: object({ conv: text }) }, (visit) => {
    const { account, body, world } = visit
    const chat = chatOf(visit, body.conv)
    const others = chat.members.map(({ username }) => username).filter((name) => name !== account.name)
    chatsOf(world).tell(chat, 'typing', { from: account.name }, others)
    return { ok: true }
  }),

  'POST /app/im/revoke': signedIn({ body: object(place) }, (visit) => {
    const { account, body, say, world } = visit
    const chat = chatOf(visit, body.conv)
    const message = chat.messages.find(({ seq }) => seq === body.seq)
    if (message?.sender !== account.name || world.clock.now() - message.at > revocableMs)
      throw new Decline(403, say('这条消息不能撤回了', 'This message can no longer be withdrawn'))
    delete message.quote
    Object.assign(message, { type: 'revoked', body: '' })
    chatsOf(world).post(chat, { sender: account.name, type: 'revoke', body: String(body.seq) })
    return { ok: true }
  }),

  'GET /app/im/reactions': signedIn({ query: object({ conv: text }) }, (visit) => ({
    reactions: chatOf(visit, visit.query.conv).reactions,
  })),

  /** The same reaction again takes it back. */
  'POST /app/im/react': signedIn({ body: object({ ...place, emoji: text }) }, (visit) => {
    const { account, body, world } = visit
    const chat = chatOf(visit, body.conv)
    react(world, chat, account, body)
    return { ok: true }
  }),

  'POST /app/im/conversations/mute': signedIn({ body: object({ conv: text, muted: flag }) }, (visit) =>
    mark(visit, { muted: visit.body.muted }),
  ),
  'POST /app/im/conversations/pin': signedIn({ body: object({ conv: text, pinned: flag }) }, (visit) =>
    mark(visit, { pinned: visit.body.pinned }),
  ),
  'POST /app/im/conversations/mark-unread': signedIn(
    { body: object({ conv: text, marked: flag }) },
    (visit) => mark(visit, { unreadMark: visit.body.marked }),
  ),

  /** Deletes all that was said until now for whoever asks. */
  'POST /app/im/conversations/clear': signedIn({ body: object({ conv: text }) }, (visit) => {
    const chat = chatOf(visit, visit.body.conv)
    for (const { seq } of chat.messages) memberOf(chat, visit.account).hidden.add(seq)
    return mark(visit, {})
  }),
  'POST /app/im/conversations/hide': signedIn({ body: object({ conv: text }) }, (visit) => {
    unlist(visit.account, chatOf(visit, visit.body.conv))
    return mark(visit, {})
  }),
}

function mark(visit: SignedInVisit<{ conv: string }>, marks: Partial<ReturnType<typeof marksOf>>) {
  const { account, body, world } = visit
  const chat = chatOf(visit, body.conv)
  Object.assign(marksOf(account, chat), marks)
  chatsOf(world).tell(chat, 'conv', {}, [account.name])
  return { ok: true }
}

const latestOf = ({ messages }: Chat) => messages.at(-1)?.seq ?? 0

function seenBy(visit: SignedInVisit, conv: string) {
  const chat = chatOf(visit, conv)
  const member = memberOf(chat, visit.account)
  return { member, messages: chat.messages.filter(({ seq }) => !member.hidden.has(seq)) }
}

function isPicture({ body, type }: Message) {
  const { name = '', sticker, voice } = type === 'file' ? JSON.parse(body) : {}
  return !sticker && !voice && /\.(?:png|jpe?g|gif|webp|bmp)$/i.test(name)
}

/** A conversation in which whoever asks takes part. */
export function chatOf({ account, say, world }: SignedInVisit, id: string): Chat {
  const chat = chatsOf(world).find(id, account)
  if (!chat) throw new Decline(404, say('会话不存在', 'No such conversation'), 'conversation_unknown')
  return chat
}
