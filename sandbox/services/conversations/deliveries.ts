/*
 * Brings a user's message into a conversation: at once when it is idle, through the queue when a
 * turn runs. The delivering methods shape their params alike and hand them to `deliver`, which
 * tells by the message id whether this is a repeat. `agent.deliveryStatus` looks in the same three
 * places, the session's messages, its queue and `asked`, but changes none of them.
 */
import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { ImagePart } from '../../assistant/messages.ts'
import { mainSessionId } from '../../assistant/session.ts'
import { type Call, type Methods, world } from '../../computer/method.ts'
import { anyText, listOf, oneOf, optional, params, text } from '../../core/shape.ts'
import { imageRef } from './images.ts'
import { imagePart, storedImage } from './messageParts.ts'

const delivery = {
  sessionId: text,
  text: anyText,
  id: text,
  inputSource: optional(oneOf('typed', 'audio')),
  world,
}

/** Messages that reach a conversation whether or not a turn runs in it. */
export const deliveryMethods: Methods = {
  'agent.deliverUserMessage': (call) => deliver(call, params(call, delivery)),

  'agent.deliverUserMessageWithImages': (call) => {
    const { images, ...message } = params(call, { ...delivery, images: listOf(imagePart) })
    return deliver(call, message, images)
  },

  'agent.insertWithImageRefs': (call) => {
    const { imageRefs, ...message } = params(call, { ...delivery, imageRefs: listOf(imageRef) })
    return deliver(
      call,
      message,
      imageRefs.map((ref) => storedImage(call.computer, ref)),
    )
  },

  'agent.insert': (call) => {
    const message = params(call, delivery)
    // Checked before `deliver`, which would otherwise open the session or start a turn of its own.
    if (!assistantOf(call.computer).find(message.sessionId)?.run) return { inserted: false }
    deliver(call, message)
    return { inserted: true }
  },

  'agent.deliveryStatus': (call) => {
    const { sessionId, id } = params(call, { sessionId: text, id: text, world })
    const session = assistantOf(call.computer).find(sessionId)
    // An id still in `asked` came through `agent.run` and was not delivered since. It counts as
    // unknown even if its message already stands in the session, in line with `deliver`, which
    // would take it as new.
    if (!session || session.asked.has(id)) return { id, state: 'unknown' }
    if (session.messages.some((message) => message.id === id)) return { id, state: 'inserted' }
    return { id, state: session.queue.find(id) ? 'queued' : 'unknown' }
  },

  'agent.deliver': (call) => {
    const {
      world: place,
      sessionId = mainSessionId,
      text: words,
    } = params(call, {
      world: oneOf('code', 'workspace'),
      sessionId: optional(text),
      text,
    })
    // The id is fresh on each call, so the same words sent twice are two messages.
    const { state } = deliver(call, { sessionId, text: words, id: randomUUID(), world: place })
    return { delivery: state, attachFailed: 0 }
  },
}

interface Delivery {
  sessionId: string
  text: string
  id: string
  world?: 'code' | 'workspace'
}

/** Hands a message to the running turn, or begins one with it. The same delivery again changes nothing. */
function deliver(
  { computer }: Call,
  { sessionId, text: words, id, world: place }: Delivery,
  images: ImagePart[] = [],
) {
  const assistant = assistantOf(computer)
  const session = assistant.findOrOpen(sessionId, place ?? 'code')
  // `delete` answers whether the id was there and clears it in one step. For an id used by
  // `agent.run`, the first delivery therefore passes both checks below, and the second is
  // recognised as a repeat.
  const isNew = session.asked.delete(id)
  if (!isNew && session.messages.some((message) => message.id === id))
    return { id, state: 'inserted', offered: true }
  const waiting = isNew ? undefined : session.queue.find(id)
  if (waiting) return { id, state: 'queued', offered: waiting.offered === true }

  const message = { id, text: words, images }
  if (!session.run) {
    // The turn is not followed, so the answer goes out without waiting for it to end.
    assistant.start(session, assistant.messageOf(message))
    return { id, state: 'inserted', offered: true }
  }
  // The `offered` mark is what makes the queue's rows show a `deliveryWorld`.
  session.queue.add({ ...message, offered: true })
  assistant.queueChanged(session)
  // Questions are skipped after the message is queued, so it is already in place for whatever the
  // skip sets going.
  assistant.asks.skipQuestions(session)
  return { id, state: 'queued', offered: true }
}
