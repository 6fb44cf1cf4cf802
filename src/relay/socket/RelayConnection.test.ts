/*
 * Drives a RelayConnection against a scripted relay and a clock moved by hand, so that timeouts,
 * retry delays and ping periods are checked to the millisecond. The callbacks given to the
 * connection play its owner: they translate frames into calls on it and record losses and
 * statuses. Tests then open, greet, silence or cut the newest socket and look at the status, the
 * pings and how many sockets were made.
 */
import { beforeEach, expect, test } from 'vitest'
import { ScriptedRelay } from '../scriptedRelay.ts'
import { RelayConnection, type RelayStatus } from './RelayConnection.ts'

let relay: ScriptedRelay
let connection: RelayConnection
let seen: RelayStatus[]
let lost: number
let signedIn: boolean

beforeEach(async () => {
  relay = await ScriptedRelay.start()
  seen = []
  lost = 0
  signedIn = true
  connection = new RelayConnection(
    { ...relay.adapters, clock: relay.clock },
    {
      address: () => (signedIn ? 'wss://relay.example.org' : undefined),
      // The connection doesn't interpret frames itself. Its owner has to tell it that a pong came,
      // which makes silence count as death, and that the greeting came, which makes it online.
      frame: ({ t }) => {
        if (t === 'pong') connection.pongCapable = true
        if (t === 'hosts') connection.greeted()
      },
      opening: () => {},
      opened: () => {},
      lost: () => lost++,
      status: (status) => seen.push(status),
    },
  )
})

function connect() {
  connection.start()
  relay.greet()
}

// The delay is 1000 ms doubled per attempt, with the exponent capped at 5 and the result at 30
// seconds: 32 seconds would be the sixth, so it becomes 30. An open socket alone doesn't reset the
// count.
test.each([
  ['does not answer', false],
  ['takes the call and hangs up', true],
])('reconnects come later and later while the relay %s', async (_, opens) => {
  connection.start()
  const delays = [1, 2, 4, 8, 16, 30, 30]
  for (const seconds of delays) {
    if (opens) relay.socket.open()
    relay.socket.cut()
    const opened = relay.sockets.length
    await relay.clock.advance(seconds * 1000 - 1)
    expect(relay.sockets).toHaveLength(opened)
    await relay.clock.advance(1)
    expect(relay.sockets).toHaveLength(opened + 1)
  }
  // A greeting sets the status to online, which puts the attempts back to zero, so the next delay
  // is one second again.
  relay.greet()
  relay.socket.cut()
  const opened = relay.sockets.length
  await relay.clock.advance(1000)
  expect(relay.sockets).toHaveLength(opened + 1)
})

test('a socket that does not open is closed after 20 seconds', async () => {
  connection.start()
  await relay.clock.advance(19_999)
  expect(connection.status).toBe('connecting')
  await relay.clock.advance(1)
  expect(connection.status).toBe('offline')
})

// The greeting timer starts with the status "connecting" and goes on after the socket opens. Here
// it ends at 25 seconds, before the first periodic ping at 30.
test('a relay that never greets is given up after 25 seconds', async () => {
  connection.start()
  relay.socket.open()
  relay.socket.deliver({ t: 'ready', account: 'a' })
  await relay.clock.advance(25_000)
  expect(connection.status).toBe('offline')
  expect(lost).toBe(1)
  await relay.clock.advance(1000)
  expect(relay.sockets).toHaveLength(2)
})

test('an address that no socket takes is tried again instead of staying "connecting"', async () => {
  let failures = 1
  const { WebSocket } = relay.adapters
  const events = { address: () => 'x', frame() {}, opening() {}, opened() {}, lost() {}, status() {} }
  const picky = class {
    constructor(url: string) {
      // Throws for the first socket and hands out scripted ones afterwards.
      if (failures-- > 0) throw new SyntaxError('bad address')
      // biome-ignore lint/correctness/noConstructorReturn: stands in for the real socket
      return new WebSocket!(url)
    }
  } as unknown as typeof WebSocket
  connection = new RelayConnection({ WebSocket: picky, clock: relay.clock }, events)
  // start() passes the error on, but the status is already "connecting" and its timer runs. With
  // no socket to close, that timer schedules the retry itself.
  expect(() => connection.start()).toThrow('bad address')
  await relay.clock.advance(25_000)
  expect(connection.status).toBe('offline')
  await relay.clock.advance(1000)
  expect(relay.sockets).toHaveLength(1)
})

test('a silent link is closed only where the relay is known to answer pings', async () => {
  connect()
  await relay.clock.advance(120_000)
  // One ping goes out at the greeting and one at each of 30, 60, 90 and 120 seconds. Without a
  // pong so far, the missing answers don't close the link.
  expect(relay.socket.pings).toBe(5)
  expect(connection.status).toBe('online')
  relay.socket.deliver({ t: 'pong' })
  await relay.clock.advance(30_000)
  expect(relay.socket.pings).toBe(6)
  await relay.clock.advance(30_000)
  expect(connection.status).toBe('offline')
})

test('a link that dies soon after its greeting is noticed', async () => {
  connect()
  // The relay tells of the computers again whenever one comes or goes.
  relay.socket.deliver({ t: 'hosts' })
  expect(relay.socket.pings).toBe(1)
  relay.socket.deliver({ t: 'pong' })
  // The ping at 30 seconds stays unanswered, and the check at 60 gives the link up.
  await relay.clock.advance(60_000)
  expect(connection.status).toBe('offline')
})

test('any frame counts as an answer to a ping', async () => {
  connect()
  relay.socket.deliver({ t: 'pong' })
  for (let period = 0; period < 5; period++) {
    await relay.clock.advance(30_000)
    relay.socket.deliver({ t: 'colleagues' })
  }
  expect(connection.status).toBe('online')
})

test('back in the foreground, an open socket must answer within 2.5 seconds', async () => {
  connect()
  relay.socket.deliver({ t: 'pong' })
  connection.resume()
  // The second call finds a ping already owed, so it neither sends another nor pushes the deadline
  // back.
  connection.resume()
  expect(relay.socket.pings).toBe(2)
  await relay.clock.advance(2499)
  expect(connection.status).toBe('online')
  await relay.clock.advance(1)
  expect(connection.status).toBe('offline')
})

test('a dead link is left at once, although its socket takes long to end', async () => {
  connect()
  relay.socket.deliver({ t: 'pong' })
  // With a close() that does nothing, no close event comes, so the connection must report the loss
  // without it.
  relay.socket.close = () => {}
  connection.resume()
  await relay.clock.advance(2500)
  expect([connection.status, lost]).toEqual(['offline', 1])
  await relay.clock.advance(1000)
  expect(relay.sockets).toHaveLength(2)
  // The late end of the old socket is ignored because it is no longer the current one; otherwise
  // it would take down its successor and count a second loss.
  relay.sockets[0]?.cut()
  expect([connection.status, lost]).toEqual(['connecting', 1])
})

test('a link over which somebody waits in vain is given up after 8 seconds without a sign of life', async () => {
  connect()
  relay.socket.deliver({ t: 'pong' })
  connection.check()
  await relay.clock.advance(4000)
  // A check is already running, so this one changes nothing: the 8 seconds still count from the
  // first.
  connection.check()
  expect(relay.socket.pings).toBe(2)
  relay.socket.deliver({ t: 'colleagues' })
  await relay.clock.advance(4000)
  expect(connection.status).toBe('online')

  connection.check()
  await relay.clock.advance(7999)
  expect(connection.status).toBe('online')
  await relay.clock.advance(1)
  expect(connection.status).toBe('offline')
})

// Three runs: the transfer arrives, it never arrives, and the network is gone. Each begin()
// replaces the socket and starts a new transfer.
test('a ping waits two minutes behind what is large, but not where the phone has lost its network', async () => {
  const begin = () => {
    connect()
    relay.socket.deliver({ t: 'pong' })
    return connection.carryLarge()
  }
  const arrived = begin()
  connection.resume()
  connection.check()
  await relay.clock.advance(119_000)
  expect(connection.status).toBe('online')
  arrived()
  // The check at 120 seconds finds the ping still owed and nothing large under way, so the link
  // goes. A reconnect is under way by now, hence "not online" instead of "offline".
  await relay.clock.advance(30_000)
  expect(connection.status).not.toBe('online')

  begin()
  // This transfer is never reported as arrived, but it excuses silence for less than 120 seconds;
  // the periodic check at exactly 120 no longer accepts it.
  await relay.clock.advance(150_000)
  expect(connection.status).not.toBe('online')

  begin()
  connection.resume(true)
  await relay.clock.advance(2500)
  expect(connection.status).not.toBe('online')
})

// No pong ever came, so resume() can't rely on a ping. It judges by the age of the last frame, and
// more than 45 seconds is too old.
test.each([
  [44_000, 'online'],
  [46_000, 'offline'],
])('without a usable ping, %i ms of silence leave it %s', async (silence, status) => {
  connect()
  await relay.clock.advance(silence)
  connection.resume()
  await relay.clock.advance(0)
  expect(connection.status).toBe(status)
})

// The expected pings are the one at the greeting, the one at 30 seconds where that much time
// passes, and the one that resume(true) sends regardless of any still owed.
test.each([
  ['that never answered a ping', 0, 2],
  ['that owes an answer', 30_000, 3],
])('a phone without a network leaves its link at once, also one %s', async (_, connectedMs, sent) => {
  connect()
  await relay.clock.advance(connectedMs)
  connection.resume(true)
  expect(relay.socket.pings).toBe(sent)
  await relay.clock.advance(2500)
  expect(connection.status).toBe('offline')
})

test('back in the foreground, a lost socket is opened at once', async () => {
  connect()
  relay.socket.cut()
  connection.resume()
  expect(relay.sockets).toHaveLength(2)
  // The new socket is still connecting, so this call leaves it alone; the retry scheduled by the
  // cut was cancelled when that socket was opened.
  connection.resume()
  await relay.clock.advance(10_000)
  expect(relay.sockets).toHaveLength(2)
})

test('frames wait for the socket, in order, and at most fifty of them', () => {
  connection.start()
  const frames = Array.from({ length: 51 }, (_, at) => ({ t: 'forget-host', device: String(at) }) as const)
  const kept = frames.map((frame) => connection.send(frame))
  expect(kept.filter(Boolean)).toHaveLength(50)
  // Eviction compares by identity, so it needs the very object that send() returned.
  connection.evictQueued(kept[3]!)
  relay.socket.open()
  expect(relay.socket.sent.map(({ device }) => Number(device))).toEqual(
    Array.from({ length: 50 }, (_, at) => at).filter((at) => at !== 3),
  )
  // Opening emptied the outbox, so the next socket must not send the same frames again.
  relay.socket.cut()
  connection.resume()
  relay.socket.open()
  expect(relay.socket.sent).toEqual([])
})

test('the fifth error ends the connection if it has no code, unless a greeting came between', async () => {
  const fail = async (hasCode = false) => {
    connection.failed(hasCode)
    await relay.clock.advance(0)
    // Reopens at once instead of waiting for the retry, and does nothing once the connection has
    // ended.
    connection.resume()
  }
  connect()
  for (let error = 0; error < 4; error++) await fail()
  expect(connection.status).toBe('connecting')
  relay.greet()
  for (let error = 0; error < 4; error++) await fail()
  expect(connection.status).toBe('connecting')
  await fail()
  expect(connection.status).toBe('disconnected')
  const opened = relay.sockets.length
  await relay.clock.advance(60_000)
  expect(relay.sockets).toHaveLength(opened)

  connect()
  for (let error = 0; error < 4; error++) await fail()
  // An error with a code raises the count too, but it doesn't end the connection even as the
  // fifth.
  await fail(true)
  expect(connection.status).not.toBe('disconnected')
})

test('a socket that is replaced counts as lost, and its own end changes nothing more', async () => {
  connect()
  const [first] = relay.sockets
  connection.openSocket()
  expect(lost).toBe(1)
  await relay.clock.advance(0)
  // The old socket has closed by now, yet the loss was already counted when it was replaced.
  expect(first?.readyState).toBe(3)
  expect(lost).toBe(1)
  expect(connection.status).toBe('connecting')
})

test('after signing out nothing reconnects', async () => {
  connect()
  signedIn = false
  connection.close()
  await relay.clock.advance(60_000)
  connection.resume()
  expect(relay.sockets).toHaveLength(1)
  expect(connection.status).toBe('disconnected')
  // No timer may outlive the sign-out, neither for pings nor for a retry or a greeting.
  expect(relay.clock.pending).toBe(0)
})

test('a device that was refused stays refused when the relay hangs up', async () => {
  connection.start()
  relay.socket.open()
  // Leaving "connecting" also stops the greeting timer, which would otherwise schedule a retry.
  connection.set('denied')
  relay.socket.cut()
  await relay.clock.advance(60_000)
  expect(connection.status).toBe('denied')
  expect(relay.sockets).toHaveLength(1)
})
