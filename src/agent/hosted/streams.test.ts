/*
 * Tests the path of a hosted reply: the request and its errors, the reading of the event stream,
 * the reopening of a broken line, the turning of events into messages, and the merging of a
 * fetched list with newer messages. Each part runs alone against small fakes. Time comes from a
 * `ManualClock` that the tests advance, so minutes of pauses pass without waiting.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { ChatApiError, chatApiErrorText, hostedChatRequest } from './hostedChatRequest.ts'
import { NewerMessages } from './NewerMessages.ts'
import { readChatStream } from './readChatStream.ts'
import type { TopChatMessage } from './records.ts'
import { TopChatReply } from './TopChatReply.ts'
import { TopChatStream } from './TopChatStream.ts'

// Several tests replace the global `fetch`; without this the replacement would leak into the next
// test.
afterEach(() => vi.unstubAllGlobals())

/** In pieces of one byte: signs and lines break anywhere. */
const streamOf = (text: string) =>
  new Response(
    new ReadableStream({
      start(line) {
        // 湖 takes three bytes in UTF-8, so a reader that decodes each piece by itself would garble
        // it.
        for (const byte of new TextEncoder().encode(text)) line.enqueue(Uint8Array.of(byte))
        line.close()
      },
    }),
  )

// An event may come bare or wrapped with its `seq`, take its type from the `event` line, or spread
// its JSON over two `data` lines. Comments, ids and unknown fields are passed over, and the end of
// the stream closes an event as a blank line does. In the last case an event without data, an
// array and broken JSON are all dropped, and the name `done` doesn't stick to the event that
// follows.
test.each([
  ['data: {"type":"done"}\n\n', { event: { type: 'done' } }],
  ['data: {"seq":7,"event":{"type":"done"}}\r\n\r\n', { seq: 7, event: { type: 'done' } }],
  ['event: text-delta\ndata: {"text":"湖"}\n\n', { event: { type: 'text-delta', text: '湖' } }],
  ['data: {"type":\ndata:"done"}\n\n', { event: { type: 'done' } }],
  [': hello\nid: 3\ncolour: red\ndata: {"type":"done"}', { event: { type: 'done' } }],
  ['event: done\n\ndata: [1]\n\ndata: {\n\ndata: {"text":"a"}\n\n', { event: { text: 'a' } }],
])('%j tells one event', async (text, event) => {
  const heard: unknown[] = []
  await readChatStream(streamOf(text), (one) => heard.push(one))
  expect(heard).toEqual([event])
})

/**
 * The token is read from the array at each call, so a test renews it by shifting the array.
 */
const signIn = (tokens = ['old']) => ({
  ctl: { httpAuth: () => ({ base: 'https://relay.invalid', token: tokens[0]! }) } as never,
  isCurrent: () => true,
})

// A message in the body is used whether nested or not, and a body that isn't JSON leaves the bare
// status. 402 and 401 have words of their own.
test.each([
  [500, '{"error":{"message":"模型忙"}}', '模型忙'],
  [500, '{"message":"坏了"}', '坏了'],
  [502, '<html>', 'HTTP 502'],
  [402, '{"error":"no credits"}', '积分不足,请充值后再试'],
  [401, '', '登录已过期,请重新登录'],
])('%i with %j is told as %j', async (status, body, text) => {
  vi.stubGlobal('fetch', async () => new Response(body, { status }))
  // Turns the rejection into a value. A request that wrongly succeeded would fail the `instanceOf`
  // check.
  const error: unknown = await hostedChatRequest(signIn(), '/x').catch((failure) => failure)
  expect(error).toBeInstanceOf(ChatApiError)
  expect(error).toMatchObject({ status })
  expect(chatApiErrorText(error)).toBe(text)
})

test('what was refused with a token that is renewed meanwhile is asked again', async () => {
  const tokens = ['old', 'new']
  const seen: unknown[] = []
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    seen.push(headers.authorization)
    if (headers.authorization === 'Bearer new') return new Response('{"ok":1}')
    // The old token is gone before the 401 is returned, so the request finds a different one when
    // it looks again and repeats itself once.
    tokens.shift()
    return new Response('', { status: 401 })
  })
  expect(await hostedChatRequest(signIn(tokens), '/x')).toEqual({ ok: 1 })
  expect(seen).toEqual(['Bearer old', 'Bearer new'])
})

/** Follows a reply whose line always breaks; `tells` says how often an event comes before that. */
function follow(tells: (line: number) => boolean = () => false) {
  const clock = new ManualClock()
  const began = clock.now()
  const lines: number[] = []
  const gaveUp = vi.fn()
  const stream = new TopChatStream({
    clock,
    open: async () => {
      // Notes the second at which each line is opened. It is pushed first, so `tells` counts lines
      // from 1.
      lines.push((clock.now() - began) / 1000)
      if (!tells(lines.length)) throw new TypeError('Failed to fetch')
      // The event arrives, but the stream then closes without a final one, which counts as a break
      // after a sign of life.
      return streamOf('data: {"type":"text-delta"}\n\n')
    },
    isWanted: () => true,
    begun: () => {},
    take: () => false,
    reload: async () => 1,
    gaveUp,
  })
  // Not awaited, because the test has to advance the clock while the stream is being followed.
  void stream.attachTopChatStream('a', 0)
  return { clock, gaveUp, lines, stream }
}

test('a line that breaks is opened again after longer and longer pauses; an event makes them short again', async () => {
  const { clock, lines } = follow((line) => line === 4)
  await clock.advance(15_000)
  // The pauses are 1, 2 and 3 seconds. The fourth line, opened at 6, brings an event, so they
  // begin again: 7, 9, 12.
  expect(lines).toEqual([0, 1, 3, 6, 7, 9, 12])
})

test('after 40 vain tries the user is told, and nothing is tried any more', async () => {
  const { clock, gaveUp, lines } = follow()
  await clock.advance(600_000)
  // The first opening and 40 further tries.
  expect(lines).toHaveLength(41)
  expect(gaveUp).toHaveBeenCalledExactlyOnceWith('a', expect.stringContaining('反复中断'))
})

test('a chat that is left is followed no further', async () => {
  const { clock, lines, stream } = follow()
  // Lets the first line open and break, so that `cancel` meets a stream that would otherwise open
  // another.
  await settled()
  stream.cancel()
  await clock.advance(60_000)
  expect(lines).toHaveLength(1)
})

/** A reply that is being written in a chat without anything else. */
function newReply() {
  // `show` and `add` change this one object in place, so the `view` handed to the test is always
  // current.
  const view = { liveText: '', messages: [] as TopChatMessage[] }
  const chat = {
    snapshot: () => view,
    show: (changes: object) => Object.assign(view, changes),
    add: (message: TopChatMessage) => view.messages.push(message),
    scheduleTopChatReload: vi.fn(),
  }
  const readAloud = vi.fn()
  const parts = { api: {}, clock: new ManualClock(), readAloud }
  // Taken off its object, so the handler must work without `this` being supplied by the caller.
  const { handleTopChatEvent } = new TopChatReply(chat as never, parts as never)
  return { chat, readAloud, tell: handleTopChatEvent, view }
}

test('only what is new is read aloud', () => {
  const { readAloud, tell, view } = newReply()
  const complete = (id: string, isNew: boolean) =>
    tell(
      'a',
      { type: 'message-complete', message: { id, role: 'assistant', content: [{ type: 'text', text: id }] } },
      isNew,
    )
  complete('old', false)
  complete('new', true)
  // The same id a second time is neither added nor read aloud again. The old message is added but
  // stays silent, as it was told with `isNew` false.
  complete('new', true)
  expect(view.messages).toHaveLength(2)
  expect(readAloud.mock.calls).toEqual([['new']])
})

test('a reply that comes only in part stays in sight until all of it is fetched', () => {
  const { chat, readAloud, tell, view } = newReply()
  tell('a', { type: 'text-delta', text: '湖是' }, true)
  const message = { id: 'm1', role: 'assistant', content: [] }
  tell('a', { type: 'message-complete', truncated: true, message }, true)
  // The truncated message has no content, so the live text takes its place and `liveText` is
  // emptied. A reload is scheduled to fetch the whole, and nothing is read aloud from the part.
  expect(view).toMatchObject({ liveText: '', messages: [{ content: [{ text: '湖是' }] }] })
  expect(chat.scheduleTopChatReload).toHaveBeenCalledExactlyOnceWith('a')
  expect(readAloud).not.toHaveBeenCalled()
})

// The number is that of the request which brought the list. A message noted at 2 may be missing
// from answer 2 and is kept, but answer 3 would contain it, so its absence there counts. In the
// last case the list has the same words under id b, and the local copy goes.
test.each([
  ['a message on its way stays', [], 2, ['a', 'local-1']],
  ['so does one that came after the question', ['local-1'], 2, ['a', 'local-1']],
  ['a later answer would have it', ['local-1'], 3, ['a']],
  ['the relay has it under another id', [], 2, ['a', 'b'], 'b'],
])('%s', (_, arrived, question, shown, told = '') => {
  const say = (id: string, text: string): TopChatMessage => ({
    id,
    role: 'user',
    content: [{ type: 'text', text }],
  })
  const newer = new NewerMessages()
  newer.addLeaving('local-1')
  for (const id of arrived) newer.add(id, 2)
  const answer = [say('a', '早'), ...(told ? [say(told, '你好')] : [])]
  // `old` is neither in the answer nor noted as newer, so it disappears in each case.
  const before = [say('a', '早'), say('old', '旧'), say('local-1', '你好')]
  expect(newer.complete(answer, question, before).map(({ id }) => id)).toEqual(shown)
})
