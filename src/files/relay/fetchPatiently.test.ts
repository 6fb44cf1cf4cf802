/*
 * Runs a fetch against a clock that is moved by hand, with a body whose parts the test sends
 * itself.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { fetchPatiently } from './fetchPatiently.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a file comes over however slow a line, unless that stands still', async () => {
  const clock = new ManualClock()
  let sent!: ReadableStreamDefaultController<Uint8Array>
  const start = (controller: typeof sent) => {
    sent = controller
  }
  const body = () => new ReadableStream<Uint8Array>({ start })
  vi.stubGlobal('fetch', async () => new Response(body(), { status: 200 }))
  const ask = async () => (await fetchPatiently('/', {}, 120_000, clock)).text()

  const slow = ask()
  // Five waits of 100 s make 500 s, far beyond the 120 s limit, but each letter starts the wait
  // anew.
  for (const letter of 'slow') {
    await clock.advance(100_000)
    sent.enqueue(new TextEncoder().encode(letter))
  }
  await clock.advance(100_000)
  sent.close()
  expect(await slow).toBe('slow')

  // The expectation is attached before the clock moves, so the rejection is handled when it comes.
  const lost = expect(ask()).rejects.toThrow('timed out')
  await clock.advance(120_000)
  await lost
})
