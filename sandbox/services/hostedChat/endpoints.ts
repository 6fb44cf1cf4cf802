/*
 * Serves the hosted chat over HTTP: sessions, messages, the event stream of a reply, the queue of
 * waiting messages and memories. Handlers take the account's state from hostedChatOf and change it
 * in place, and a chat, message, queue entry or memory that isn't found is declined with 404. A
 * handler that begins a reply doesn't wait for it; what follows reaches phones as events of
 * chat.run. While a reply runs, a new message joins the queue, and reply.ts takes from there when
 * the reply is over.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, optional, type Reader, ShapeError, text } from '../../core/shape.ts'
import { findModel } from '../models/catalogue.ts'
import { ask, beginReply } from './reply.ts'
import { type Chat, hostedChatOf, isRunning, newChat, newId, type Picture } from './state.ts'

const mostPictures = 5

/**
 * Text with blanks at either end is refused, not trimmed. The empty string equals its own trim and
 * passes this check, so the message endpoint itself asks for words or pictures.
 */
const plainText: Reader<string> = (value, name) => {
  const read = anyText(value, name)
  if (read !== read.trim()) throw new ShapeError(`${name} must be trimmed`)
  return read
}

const model: Reader<string> = (value, name) => {
  const id = text(value, name)
  if (!findModel(id)) throw new ShapeError(`${name} ${id} is in no catalogue`)
  return id
}

const pictures: Reader<Picture[]> = (value, name) => {
  const read = listOf(
    object({
      type: oneOf('image'),
      mediaType: oneOf('image/png', 'image/jpeg', 'image/webp', 'image/gif'),
      dataBase64: text,
    }),
  )(value, name)
  // The reader stands inside optional(), so leaving the field out is fine while an empty list is a
  // fault.
  if (read.length === 0 || read.length > mostPictures)
    throw new ShapeError(`${name} must hold 1 to ${mostPictures} pictures, or be left out`)
  // Buffer.from throws on no bad base64, it skips what it can't read. Encoding the bytes again and
  // comparing finds such input, and also missing padding: "QQ" comes back as "QQ==" and is
  // refused.
  if (read.some(({ dataBase64 }) => Buffer.from(dataBase64, 'base64').toString('base64') !== dataBase64))
    throw new ShapeError(`${name} must be base64`)
  return read
}

/**
 * Looks only among the chats of the signed-in account, so the id of somebody else's chat gives 404
 * as well.
 */
function chatOf({ account, path, say }: SignedInVisit): Chat {
  const chat = hostedChatOf(account).chats.get(path.id ?? '')
  if (!chat) throw new Decline(404, say('没有这个对话', 'No such chat'))
  return chat
}

/**
 * The place holds only until the queue next changes, so callers use it at once, without awaiting
 * anything in between. An entry may already be gone because the last reply ended and its turn
 * came.
 */
function placeInQueue(visit: SignedInVisit) {
  const chat = chatOf(visit)
  const place = chat.queue.findIndex(({ id }) => id === visit.path.queued)
  if (place < 0) throw new Decline(404, visit.say('这条消息不在排队', 'This message isn’t waiting'))
  return { chat, place }
}

/**
 * Asks only for a balance above zero. The price is taken later, while the reply is written and at
 * its end.
 */
function payable({ account, say }: SignedInVisit) {
  if (account.credits <= 0) throw new Decline(402, say('积分不足', 'Not enough credits'))
}

const rowOf = (chat: Chat) => ({
  id: chat.id,
  ...(chat.title && { title: chat.title }),
  updatedAt: chat.updatedAt,
  running: isRunning(chat),
})

export const hostedChatEndpoints: Endpoints = {
  'GET /app/chat/sessions': signedIn({}, ({ account }) => ({
    sessions: [...hostedChatOf(account).chats.values()].map(rowOf),
  })),

  'POST /app/chat/sessions': signedIn({}, ({ account, world }) => ({
    id: newChat(account, world.clock.now()).id,
  })),

  'GET /app/chat/sessions/:id': signedIn({}, (visit) => {
    const chat = chatOf(visit)
    // Pictures of waiting messages are replaced by their number, which keeps their data out of the
    // answer.
    const queued = chat.queue.map(({ images, ...entry }) => ({ ...entry, imageCount: images.length }))
    return { session: { ...rowOf(chat), messages: chat.messages, lastSeq: chat.seq, queued } }
  }),

  'DELETE /app/chat/sessions/:id': signedIn({}, (visit) => {
    const chat = chatOf(visit)
    // The chat leaves the map before its run is stopped: when the run ends, askNext finds the chat
    // gone and leaves the queue unasked.
    hostedChatOf(visit.account).chats.delete(chat.id)
    chat.run?.stop()
  }),

  'POST /app/chat/sessions/:id/messages': signedIn(
    { body: object({ text: plainText, images: optional(pictures), model }) },
    (visit) => {
      const { account, body, say, world } = visit
      const chat = chatOf(visit)
      const question = { ...body, images: body.images ?? [] }
      if (!question.text && question.images.length === 0)
        throw new ShapeError('a message needs words or pictures')
      payable(visit)
      const state = hostedChatOf(account)
      // Counted after the credits are checked, so a message declined with 402 uses up no refusal.
      // With refusals at 2, the next two messages get 409 and the third goes through.
      if (state.refusals > 0) {
        state.refusals--
        throw new Decline(409, say('上一轮还在生成', 'A reply is being written'))
      }
      if (!isRunning(chat)) return ask(world, account, chat, question)
      const entry = { ...question, id: newId('queued'), createdAt: world.clock.now() }
      chat.queue.push(entry)
      // A running chat has a run, so the assertion holds here.
      chat.run!.emit({ type: 'queue-changed' })
      return { queued: true, id: entry.id }
    },
  ),

  /** The message is asked anew; all that followed it goes. */
  'PATCH /app/chat/sessions/:id/messages/:message': signedIn(
    { body: object({ text: plainText, model }) },
    (visit) => {
      const { account, body, path, say, world } = visit
      const chat = chatOf(visit)
      // Only the user's own messages can be asked anew. When none matches, the place is -1, no
      // message is found there and the answer is 404.
      const place = chat.messages.findIndex(({ id, role }) => id === path.message && role === 'user')
      const message = chat.messages[place]
      if (!message) throw new Decline(404, say('没有这条消息', 'No such message'))
      // Must come before the message is changed, since a running reply still adds to the same list
      // of messages.
      if (isRunning(chat)) throw new Decline(409, say('上一轮还在生成', 'A reply is being written'))
      payable(visit)
      // The body brings only words and a model; the pictures of the old message are kept and asked
      // again.
      const images = message.content.filter((part) => part.type === 'image')
      message.content = [...(body.text ? [{ type: 'text', text: body.text } as const] : []), ...images]
      chat.messages.splice(place + 1)
      // Calls beginReply and not ask, which would add the question to the chat a second time.
      beginReply(world, account, chat, { ...body, images })
    },
  ),

  'POST /app/chat/sessions/:id/stop': signedIn({}, (visit) => chatOf(visit).run?.stop()),

  'GET /app/chat/sessions/:id/stream': signedIn({ query: object({ after: oneOf('0') }) }, (visit) => {
    if (visit.header('accept') !== 'text/event-stream')
      throw new ShapeError('a stream is asked for as text/event-stream')
    // The run stays on the chat after its end, so a finished reply can still be heard whole. A
    // chat without any run gives a stream that is empty and ends at once.
    const { run } = chatOf(visit)
    return new Response(run?.listen() ?? '', { headers: { 'content-type': 'text/event-stream' } })
  }),

  'PATCH /app/chat/sessions/:id/queue/:queued': signedIn({ body: object({ text: plainText }) }, (visit) => {
    const { chat, place } = placeInQueue(visit)
    chat.queue[place]!.text = visit.body.text
    chat.run?.emit({ type: 'queue-changed' })
  }),

  'DELETE /app/chat/sessions/:id/queue/:queued': signedIn({}, (visit) => {
    const { chat, place } = placeInQueue(visit)
    chat.queue.splice(place, 1)
    chat.run?.emit({ type: 'queue-changed' })
  }),

  'POST /app/chat/sessions/:id/queue/:queued/jump': signedIn({}, (visit) => {
    const { chat, place } = placeInQueue(visit)
    // Moves the entry to the front: a, b, c with a jump of c becomes c, a, b. Stopping the run
    // then lets askNext take it first, once the run has reached its next wait.
    chat.queue.unshift(...chat.queue.splice(place, 1))
    chat.run?.stop()
  }),

  'GET /app/chat/memories': signedIn({}, ({ account }) => ({ memories: hostedChatOf(account).memories })),

  'DELETE /app/chat/memories/:id': signedIn({}, ({ account, path, say }) => {
    const { memories } = hostedChatOf(account)
    const place = memories.findIndex(({ id }) => id === path.id)
    if (place < 0) throw new Decline(404, say('没有这条记忆', 'No such memory'))
    memories.splice(place, 1)
  }),
}
