/*
 * Checks how a relay region is timed, how the quickest one is chosen and how a configured address
 * becomes a socket address. A clock moved by hand replaces real time, and the request and the
 * probe are passed in, so that each latency is an exact number.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { pickFastestRelay, probeRelayLatency } from './probe.ts'
import { nodeAddress, relayNodes } from './relayNodes.ts'

test.each([
  ['{"dbMs":30}', 200, 70],
  ['{"dbMs":-1}', 200, 40],
  ['ok', 200, 40],
  ['{"dbMs":30}', 503, undefined],
])('a region that answers %s with %i', async (body, status, latency) => {
  const clock = new ManualClock()
  const request = async () => {
    // The answer takes 40 ms of the manual clock: 30 ms of reported database time make it 70,
    // while a negative or unreadable figure adds nothing.
    await clock.advance(40)
    return new Response(body, { status })
  }
  expect(await probeRelayLatency('wss://a', request as typeof fetch, clock)).toBe(latency)
  expect(clock.pending).toBe(0)
})

test.each([
  ['the fastest wins', [80, 20], 1],
  ['the first wins a tie', [20, 20], 0],
  ['one that can’t be reached does not count', [undefined, 900], 1],
  ['one that is silent keeps nobody waiting', [new Promise<undefined>(() => {}), 900], 1],
  ['one that can hardly answer is taken in time', [undefined, 90_000], 1],
  ['nobody answers', [undefined, undefined], undefined],
])('%s', async (_, latencies, winner) => {
  const clock = new ManualClock()
  const probe = async (ws: string) => latencies[relayNodes.findIndex((node) => node.ws === ws)]
  const picked = pickFastestRelay('wss://fallback', relayNodes, probe, clock)
  // A measured latency is slept for at most 2500 ms, so even the answer of 90,000 ms has been
  // taken by now.
  await clock.advance(2500)
  expect(await picked).toBe(winner === undefined ? 'wss://fallback' : relayNodes[winner]?.ws)
})

test.each([
  ['wss://relay.example.org', 'https:', 'wss://relay.example.org'],
  ['/cn', 'https:', 'wss://app.example.org:8080/cn'],
  ['/cn', 'http:', 'ws://app.example.org:8080/cn'],
  [undefined, 'https:', 'wss://fallback'],
])('configured %s on a page over %s', (configured, protocol, address) => {
  const page = { protocol, host: 'app.example.org:8080' } as Location
  expect(nodeAddress(configured, 'wss://fallback', page)).toBe(address)
})
