/*
 * Checks which hinted messages the engine speaks, in what order, and what is dropped when a
 * reading breaks off. `listen` puts an engine around a `page` that the tests change in place and a
 * voice that only notes what it is given. A test then calls `hint` or `update`, ends readings with
 * `finish`, and compares `said`.
 */
import { expect, test } from 'vitest'
import type { ImEvent } from '#relay/socket/frames.ts'
import { heldReply } from '#relay/testRelay.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { AutoReadEngine, type HearableChat } from './AutoReadEngine.ts'

const conv = 'd:demo+lin'

const text = (seq: number, more: Partial<ImMessage> = {}): ImMessage => ({
  seq,
  id: `m${seq}`,
  sender: 'lin',
  type: 'text',
  body: `${seq}`,
  at: seq,
  ...more,
})

const told = (seq: number, more: Partial<ImEvent> = {}): ImEvent => ({
  event: 'message',
  conv,
  seq,
  from: 'lin',
  ...more,
})

/** A chat that was opened with 40 messages, and a voice that says when it is done. */
function listen(messages: readonly ImMessage[] = []) {
  const chat: HearableChat = { conv, me: 'demo', messages, latest: 40, blocked: new Set(['ming']) }
  // The engine asks for the chat anew at each call, so changing `page` is enough; it notices with
  // the next `hint` or `update`.
  const page = { chat, isSeen: true, isBusy: false }
  const said: string[] = []
  let finish = async (_isWhole: boolean) => {}
  const engine = new AutoReadEngine(
    () => (page.isSeen ? page.chat : undefined),
    (body) => {
      if (page.isBusy) return undefined
      said.push(body)
      const { give, reply } = heldReply<boolean>()
      // The engine was the first to wait for this reply, so by the time `finish` returns it has
      // already begun the next message.
      finish = async (isWhole) => {
        give(isWhole)
        await reply
      }
      return { done: reply, stop: () => said.push('(stopped)') }
    },
  )
  // Fixes the end of the history at 40 before any hint, which makes 41 the first new message.
  engine.update()
  return { engine, page, said, finish: (isWhole = true) => finish(isWhole) }
}

test('new messages are read one after the other, in their order, and each once', async () => {
  const { engine, finish, said } = listen([text(41), text(42), text(43)])
  // 41 is spoken at once while 43 and 42 wait. The second 42 is dropped as already seen, and the
  // order comes from the thread's rows, not from the hints.
  for (const seq of [41, 43, 42, 42]) engine.hint(told(seq))
  expect(said).toEqual(['41'])
  await finish()
  await finish()
  await finish()
  expect(said).toEqual(['41', '42', '43'])
})

test('a message that the thread gets later is read then', () => {
  const { engine, page, said } = listen()
  engine.hint(told(41))
  expect(said).toEqual([])
  page.chat = { ...page.chat, messages: [text(41)] }
  engine.update()
  expect(said).toEqual(['41'])
})

// Each row changes the event or message 41. In the last one the event is at 42 but
// `privateTextSeq` points to 41, so 41 is what gets read.
test.each<[string, ImEvent, Partial<ImMessage>, boolean]>([
  ['what was there before', told(40), {}, false],
  ['one of another chat', told(41, { conv: 'd:demo+emma' }), {}, false],
  ['my own', told(41, { from: 'Demo' }), { sender: 'demo' }, false],
  ['one that the relay holds back', told(41, { blocked: true }), {}, false],
  ['a note of the system', told(41, { sys: true }), { type: 'system' }, false],
  ['a picture', told(41), { type: 'file' }, false],
  ['an empty one', told(41), { body: ' \n' }, false],
  ['one of somebody who is blocked', told(41, { from: 'ming' }), { sender: 'ming' }, false],
  ['a colleague, whoever is named', told(41, { from: 'ming' }), { sender: 'ming', agent: true }, true],
  ['a bot without a name', told(41), { sender: '', senderBot: true }, true],
  ['the words before a file', told(42, { privateMessage: true, sys: true, privateTextSeq: 41 }), {}, true],
])('%s: read or not', (_, event, message, isRead) => {
  const { engine, said } = listen([text(40), text(41, message), text(42, { type: 'file' })])
  engine.hint(event)
  expect(said).toEqual(isRead ? ['41'] : [])
})

test('whoever looks away hears no more of what came until they are back', async () => {
  const { engine, page, said } = listen([text(41), text(42), text(43)])
  engine.hint(told(41))
  engine.hint(told(42))
  page.isSeen = false
  engine.update()
  expect(said).toEqual(['41', '(stopped)'])

  page.isSeen = true
  // Back again, the engine takes 42 as the end of the history, so only 43 counts as new.
  page.chat = { ...page.chat, latest: 42 }
  engine.update()
  engine.hint(told(42))
  engine.hint(told(43))
  expect(said.slice(2)).toEqual(['43'])
})

test('what comes after a reading that was broken off is read, though the list of chats hears of it first', async () => {
  const { engine, finish, page, said } = listen([text(41), text(42)])
  engine.hint(told(41))
  await finish(false)
  // The broken-off reading has already set a new start at 40, so 42 is still new although the list
  // now says 42.
  page.chat = { ...page.chat, latest: 42 }
  engine.hint(told(42))
  expect(said).toEqual(['41', '42'])
})

test('stopped by hand, the rest isn’t read; while something else is heard, a message is left out', async () => {
  const { engine, finish, page, said } = listen([text(41), text(42), text(43), text(44)])
  engine.hint(told(41))
  engine.hint(told(42))
  await finish(false)
  // A voice that is taken returns nothing. By then 43 has left the waiting set, so it isn't tried
  // again.
  page.isBusy = true
  engine.hint(told(43))
  page.isBusy = false
  engine.hint(told(44))
  expect(said).toEqual(['41', '44'])
})
