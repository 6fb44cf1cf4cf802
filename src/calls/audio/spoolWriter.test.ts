/*
 * Checks how the spool writer cuts a recording into writes and segments, and what it reports when
 * it reaches a limit or its storage fails, hangs or lags. A fake storage notes each write and lets
 * the test decide how it settles; the memory spool serves where the stored bytes matter. Manual
 * clocks make the timeouts exact.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { createMemorySpool } from './memorySpool.ts'
import { createSpoolWriter, SpoolStopError, type SpoolStorage, spoolSegmentBytes } from './spoolWriter.ts'

const kib = 1024
/**
 * The size of one full write, so appending this much starts a write at once.
 */
const half = 512 * kib

/** Remembers what it was given; `answer` decides about each write. */
function storage(answer: (write: number) => Promise<void> = async () => {}) {
  // A write is noted before its answer, so failed and hanging ones count too.
  const writes: [segment: number, bytes: number, first: boolean][] = []
  const discard = vi.fn(async () => {})
  const write: SpoolStorage['write'] = (segment, bytes, first) => {
    writes.push([segment, bytes.length, first])
    return answer(writes.length)
  }
  return { writes, discard, write }
}

const never = () => new Promise<void>(() => {})

test('a recording becomes large writes that fill one segment after the other', async () => {
  const spool = createMemorySpool()
  // One byte more than a segment forces a second one. The pattern repeats every 251 bytes, which
  // doesn't divide the write size, so swapped or misplaced writes would show.
  const sound = Uint8Array.from({ length: spoolSegmentBytes + 1 }, (_, at) => at % 251)
  for (let at = 0; at < sound.length; at += 12_000) await spool.append(sound.subarray(at, at + 12_000))
  const result = await spool.finish()
  expect(result).toEqual({
    pcmBytes: sound.length,
    seconds: sound.length / 48_000,
    sampleRate: 24_000,
    segments: 2,
  })
  expect(Buffer.compare(await spool.readSegment(0), sound.subarray(0, spoolSegmentBytes))).toBe(0)
  expect([...(await spool.readSegment(1))]).toEqual([sound.at(-1)])
  await expect(spool.readSegment(2)).rejects.toThrow('录音段 2 不存在')

  await spool.append(new Uint8Array(9))
  // Bytes appended after the end are ignored, and a second finish gives the very same result
  // object.
  expect(await spool.finish()).toBe(result)
})

test('only the first piece of a segment begins its file', async () => {
  const store = storage()
  const spool = createSpoolWriter(store)
  // Eight and a half MiB-halves' worth of doubt is settled here: 4.5 MiB make nine writes, eight
  // filling segment 0 and one opening segment 1.
  await spool.append(new Uint8Array(spoolSegmentBytes + half))
  await spool.append(new Uint8Array(100))
  expect(await spool.finish()).toMatchObject({ segments: 2 })
  expect(store.writes).toEqual([
    [0, half, true],
    ...Array.from({ length: 7 }, () => [0, half, false]),
    [1, half, true],
    [1, 100, false],
  ])
})

test('at its limit a recording keeps all that fitted, and nothing that comes later', async () => {
  const spool = createMemorySpool(30_000)
  const stops = vi.fn()
  spool.onStopped(stops)
  await spool.append(new Uint8Array(25_000))
  const tooMuch = spool.append(new Uint8Array(12_000))
  // These 10 bytes would fit under 30,000, but the refused 12,000 have already closed the
  // recording; otherwise there would be a hole in the sound.
  await spool.append(new Uint8Array(10))
  await tooMuch
  const stopped = { reason: 'cap-web', atBytes: 25_000, atSeconds: 25_000 / 48_000 }
  expect(await spool.finish()).toMatchObject({ pcmBytes: 25_000, stopped })
  expect(stops.mock.calls).toEqual([[stopped]])
})

test.each([
  ['says no', new Error('No space left'), { reason: 'disk', detail: 'No space left' }],
  [
    'says why itself',
    new SpoolStopError('old computer', { reason: 'disk', kind: 'unsupported' }),
    { reason: 'disk', kind: 'unsupported' },
  ],
])('a storage that %s ends the recording with what it has', async (_, error, cause) => {
  const store = storage(async (write) => {
    // The first write is confirmed and the second fails, so the two still queued must never reach
    // the storage.
    if (write === 2) throw error
  })
  const spool = createSpoolWriter(store)
  spool.onStopped(() => {
    // A listener that throws must not keep finish() from giving its result.
    throw new Error('the screen is gone')
  })
  await spool.append(new Uint8Array(4 * half))
  expect(await spool.finish()).toMatchObject({
    pcmBytes: half,
    stopped: { ...cause, atBytes: half, atSeconds: half / 48_000 },
  })
  expect(store.writes).toHaveLength(2)
})

test('a write that never ends stops the recording after half a minute', async () => {
  const clock = new ManualClock()
  const store = storage(never)
  const spool = createSpoolWriter(store, { clock })
  await spool.append(new Uint8Array(half))
  // One millisecond short of the limit, the recording still accepts sound.
  await clock.advance(29_999)
  await spool.append(new Uint8Array(half))
  // Called before the clock moves on, since it can only settle once the hanging write is given up.
  const result = spool.finish()
  await clock.advance(1)
  expect(await result).toMatchObject({
    pcmBytes: 0,
    segments: 0,
    stopped: { reason: 'disk', kind: 'write-timeout', value: 30 },
  })
  expect(store.writes).toHaveLength(1)
})

test('a storage that falls behind stops the recording', async () => {
  const spool = createSpoolWriter(storage(never), { clock: new ManualClock() })
  const stops = vi.fn()
  spool.onStopped(stops)
  // The backlog is checked before a chunk is added: at the 17th it is exactly 8 MiB, which is
  // still allowed. Only the next append sees 17 × 512 = 8704 KiB and stops.
  for (let i = 0; i < 17; i++) await spool.append(new Uint8Array(half))
  expect(stops).not.toHaveBeenCalled()
  await spool.append(new Uint8Array(10))
  expect(stops.mock.calls).toMatchObject([
    [{ reason: 'disk', kind: 'write-backlog', value: 17 * 512, atBytes: 0 }],
  ])
})

test('a recording thrown away waits for the write under way and begins no other', async () => {
  let fail = () => {}
  const store = storage(() => new Promise((_, reject) => (fail = () => reject(new Error('gone')))))
  const spool = createSpoolWriter(store)
  await spool.append(new Uint8Array(2 * half))
  const discarded = spool.discard()
  // Gives discard() a turn, to show that it is waiting for the write and hasn't just been slow to
  // start.
  await Promise.resolve()
  expect(store.discard).not.toHaveBeenCalled()
  fail()
  await discarded
  expect(store.discard).toHaveBeenCalledOnce()
  // The second half was queued already, yet it is skipped once the first write has settled.
  expect(store.writes).toHaveLength(1)
})
