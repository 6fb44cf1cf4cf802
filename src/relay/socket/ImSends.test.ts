/*
 * Checks how each promise of ImSends ends: by an answer, by the clock, by a lost socket or by a
 * missing id. A scripted socket records what leaves, and time moves when a test advances the
 * manual clock. The tests share one connection object and change its socket state or its sendNow
 * midway.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { ScriptedSocket } from '../scriptedRelay.ts'
import { ImSends } from './ImSends.ts'

let clock: ManualClock
let socket: ScriptedSocket
let sends: ImSends
let connection: ConstructorParameters<typeof ImSends>[0]

beforeEach(() => {
  clock = new ManualClock()
  socket = new ScriptedSocket('x')
  socket.open()
  connection = {
    socket,
    // A getter, so that a test which sets readyState later changes what ImSends reads at its next
    // look.
    get isOpen() {
      return socket.readyState === 1
    },
    sendNow: (frame) => {
      socket.send(JSON.stringify(frame))
      return true
    },
  }
  sends = new ImSends(connection, clock)
})

test('the relay says what became of a message', async () => {
  const stored = sends.imSend({ id: 'm1', text: 'hi' })
  const refused = sends.imSend({ id: 'm2' })
  expect(socket.sent[0]).toEqual({ t: 'im-send', id: 'm1', args: { id: 'm1', text: 'hi' } })
  sends.answered({ t: 'im-ack', id: 'm1', conv: 'c', seq: 4, at: 9 })
  // The empty code is dropped, which is why the expected result has no code at all.
  sends.answered({ t: 'im-err', id: 'm2', error: 'blocked', retryable: false, code: '' })
  expect(await stored).toEqual({ kind: 'ack', conv: 'c', seq: 4, at: 9 })
  expect(await refused).toEqual({ kind: 'err', error: 'blocked', retryable: false })
  expect(clock.pending).toBe(0)
})

test.each([
  [undefined, 2500],
  [200, 1000],
  [60_000, 10_000],
])('asked to wait %s ms, it waits %i', async (timeoutMs, waited) => {
  let result: unknown
  void sends.imSend({ id: 'm' }, { timeoutMs }).then((settled) => {
    result = settled
  })
  await clock.advance(waited - 1)
  expect(result).toBeUndefined()
  await clock.advance(1)
  expect(result).toEqual({ kind: 'undelivered', wsOpen: true })
  // The timeout has already removed the entry, so this late answer finds nothing to settle.
  sends.answered({ t: 'im-ack', id: 'm' })
})

test('without an open socket, or when it breaks, a message stays undelivered', async () => {
  const waiting = sends.imSend({ id: 'm' })
  sends.failImPending()
  socket.readyState = 3
  const gone = { kind: 'undelivered', wsOpen: false }
  expect([await waiting, await sends.imSend({ id: 'm' })]).toEqual([gone, gone])
  socket.readyState = 1
  // A throw while sending settles the message at once, even though the socket still counts as
  // open.
  connection.sendNow = () => {
    throw new Error('broken')
  }
  expect(await sends.imSend({ id: 'm' })).toEqual(gone)
})

test('a message needs an id', async () => {
  expect(await sends.imSend({})).toEqual({ kind: 'err', error: '缺少消息 id', retryable: false })
})
