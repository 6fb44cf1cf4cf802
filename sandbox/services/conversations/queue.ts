/*
 * Lists and changes the messages that wait for a conversation's next turn. Changes go through
 * `changeQueue`, which finds the session, applies the change, announces it and then drains the
 * queue, so a message added to an idle conversation needn't wait for another call. An unknown
 * session is no error: the list is empty, and a change is not carried out.
 */
import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { Session } from '../../assistant/session.ts'
import { type Call, type Methods, world } from '../../computer/method.ts'
import { anyText, flag, listOf, optional, params, text } from '../../core/shape.ts'
import { imageRef } from './images.ts'
import { imagePart, storedImage } from './messageParts.ts'

const one = { sessionId: text, id: text, world }

/** What waits for a conversation's next turn. */
export const queueMethods: Methods = {
  'queue.list': (call) => {
    const { sessionId, withState } = params(call, { sessionId: text, withState: optional(flag), world })
    const session = assistantOf(call.computer).find(sessionId)
    const items = session ? rowsOf(session) : []
    // The answer has two forms. Only a known session on a computer that isn't `old` gets the
    // object with the queue's state; otherwise it is the bare list, even if `withState` was set.
    return withState && session && !call.computer.old ? { items, ...session.queue.state() } : items
  },

  'queue.add': (call) => {
    const { text: words, images } = params(call, {
      sessionId: text,
      text: anyText,
      images: optional(listOf(imagePart)),
      world,
    })
    // The id is made here, so adding the same words twice gives two entries.
    changeQueue(call, (session) => {
      session.queue.add({ id: randomUUID(), text: words, images: images ?? [] })
    })
  },

  'queue.addWithImageRefs': (call) => {
    const { text: words, imageRefs } = params(call, {
      sessionId: text,
      text: anyText,
      imageRefs: listOf(imageRef),
      world,
    })
    // Stored before the queue is touched, so a bad reference throws and nothing is added.
    const images = imageRefs.map((ref) => storedImage(call.computer, ref))
    changeQueue(call, (session) => {
      session.queue.add({ id: randomUUID(), text: words, images })
    })
  },

  'queue.promote': (call) => {
    const { id } = params(call, one)
    changeQueue(call, ({ queue }) => {
      // Moved before the queue resumes and `changeQueue` drains it, so the new order is the one
      // they meet.
      queue.promote(id)
      queue.resume()
    })
  },

  'queue.cancel': (call) => {
    const { id } = params(call, one)
    changeQueue(call, ({ queue }) => queue.remove(id))
  },

  'queue.updateText': (call) => {
    const { id, text: words } = params(call, { ...one, text: anyText })
    changeQueue(call, ({ queue }) => queue.rewrite(id, words))
  },

  'queue.resume': (call) => {
    // Called for its check alone; `changeQueue` takes the session id from the call itself.
    params(call, { sessionId: text, world })
    // The state is read after the drain, so it no longer counts a message that the drain has taken
    // out. For an unknown session the result is undefined.
    return changeQueue(call, ({ queue }) => queue.resume())?.queue.state()
  },
}

/** Changes a queue, tells the phones, and lets its first message go when nothing else runs. */
function changeQueue({ computer, params: { sessionId } }: Call, change: (session: Session) => void) {
  const assistant = assistantOf(computer)
  // The params are raw here; the methods above have checked them before they call this.
  const session = assistant.find(String(sessionId))
  if (!session) return undefined
  change(session)
  assistant.queueChanged(session)
  assistant.drain(session)
  return session
}

/**
 * Images appear only as a count, which keeps their data out of the list. Keys without a value are
 * left out.
 */
const rowsOf = ({ queue, world: sessionWorld }: Session) =>
  queue.items.map(({ id, text: words, images, bgTaskId, offered }) => ({
    id,
    text: words,
    ...(images.length > 0 && { imageCount: images.length }),
    ...(bgTaskId && { bgTaskId }),
    ...(offered && { deliveryWorld: sessionWorld }),
  }))
