/*
 * Forwards messages from one chat to another, singly or several bundled as one record. Both routes
 * first read the sources from the chat they come from, then find the goal and post there, so a
 * source that can't be used stops the call before anything is posted. The phone picks the id of
 * the new message, by which a repeated call is recognized.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { listOf, object, optional, ShapeError, text } from '../../core/shape.ts'
import { letPeopleAnswer } from '../messaging/answers.ts'
import { blocked, isBlocked } from '../messaging/blocked.ts'
import { type Chat, chatsOf, type Message, memberOf } from '../messaging/Chats.ts'
import { chatOf } from '../messaging/endpoints.ts'
import { letAssistantAnswer } from '../messaging/private.ts'
import { messageId, place } from '../messaging/sendArgs.ts'

const mostInRecord = 100
const notForOthers = ['revoke', 'revoked', 'system']

const whereTo = { id: messageId, conv: optional(text), to: optional(text), fromConv: text }
type Target = { id: string; conv?: string; to?: string; fromConv: string }

/** The relay copies messages itself: phones only name them. */
export const forwardEndpoints: Endpoints = {
  'POST /app/im/forward': signedIn({ body: object({ ...whereTo, seq: place }) }, (visit) => {
    const [{ body, type }] = sources(visit, [visit.body.seq]) as [Message]
    return deliver(visit, { type, body })
  }),

  'POST /app/im/forward-merge': signedIn(
    { body: object({ ...whereTo, seqs: listOf(place), title: text }) },
    (visit) => {
      const { seqs, title } = visit.body
      if (seqs.length === 0 || seqs.length > mostInRecord)
        throw new ShapeError(`body.seqs must name 1 to ${mostInRecord} messages`)
      // Strictly rising also rules out doubles: 3, 5, 5 fails at the third.
      if (seqs.some((seq, at) => at > 0 && seq <= seqs[at - 1]!)) throw new ShapeError('body.seqs must rise')
      const items = sources(visit, seqs)
      return deliver(visit, { type: 'record', body: JSON.stringify({ record: { title, items } }) })
    },
  ),
}

type Visit = SignedInVisit<Target>

function sources(visit: Visit, seqs: readonly number[]): Message[] {
  const chat = chatOf(visit, visit.body.fromConv)
  const { hidden } = memberOf(chat, visit.account)
  return seqs.map((seq) => {
    // What the account has hidden for itself counts as missing, like the types that aren't passed
    // on.
    const message = chat.messages.find((candidate) => candidate.seq === seq && !hidden.has(seq))
    if (message && !notForOthers.includes(message.type)) return message
    throw new Decline(404, visit.say('消息不存在', 'No such message'), 'message_unknown')
  })
}

function deliver(visit: Visit, { body, type }: Pick<Message, 'body' | 'type'>) {
  const { account, body: asked, world } = visit
  const chat = target(visit)
  // A repeat gets the seq of the first post. This comes before the block check, so it still
  // succeeds if a block was set in between.
  const known = chat.messages.find(({ id }) => id === asked.id)
  if (known) return { ok: true, conv: chat.id, seq: known.seq }
  if (isBlocked(world, chat, account)) throw new Decline(403, blocked.error, blocked.code)
  const message = chatsOf(world).post(chat, { id: asked.id, sender: account.name, type, body })
  // Not awaited, so the phone's answer doesn't wait for the assistant's. Only plain text hands its
  // body over.
  if (chat.assistant) void letAssistantAnswer(visit, chat.assistant, type === 'text' ? body : '')
  else letPeopleAnswer(world, account, chat, message)
  return { ok: true, conv: chat.id, seq: message.seq }
}

function target(visit: Visit): Chat {
  const { account, body, say, world } = visit
  const { conv, to } = body
  // Both sides are equal when both are named or neither is.
  if ((conv === undefined) === (to === undefined))
    throw new ShapeError('body must name either a conversation or a person')
  // Direct chats are reached by the peer's name in `to`, not by their id.
  if (conv?.startsWith('d:')) throw new ShapeError('body must name the peer of a direct chat')
  if (conv !== undefined) return chatOf(visit, conv)
  // Names are looked up trimmed and in lower case: " Kim7 " finds "kim7".
  const peer: Account | undefined = world.accounts.get(to!.trim().toLowerCase())
  if (!peer) throw new Decline(404, say('没有这个用户', 'No such user'), 'user_unknown')
  return chatsOf(world).direct(account, peer)
}
