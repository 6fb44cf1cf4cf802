/*
 * Tests how `PreviewParser` starts, ends and replaces its workers, without real ones. `parser()`
 * hands it a `ManualClock` and a factory that keeps each `FakeWorker`, so a test can answer in the
 * worker's place, see whether it was ended, and move the time by hand. The last test takes the
 * default clock instead, with faked timers and a stubbed `document`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { PreviewParseRequest } from './messages.ts'
import { PreviewParser } from './PreviewParser.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Has just the members that the parser uses. It never answers by itself: a request stays open
 * until the test calls `answer`.
 */
class FakeWorker {
  onmessage: Worker['onmessage'] = null
  onerror: Worker['onerror'] = null
  ended = false
  readonly asked: PreviewParseRequest[] = []

  postMessage = (request: PreviewParseRequest) => void this.asked.push(request)

  terminate = () => {
    this.ended = true
  }

  /**
   * Reaches nobody once the request is settled, since the parser has set `onmessage` to null by
   * then.
   */
  answer = (data: object) => this.onmessage?.call(this as never, { data } as MessageEvent)
}

function parser() {
  const clock = new ManualClock()
  const workers: FakeWorker[] = []
  const start = () => {
    const worker = new FakeWorker()
    workers.push(worker)
    return worker
  }
  return { clock, workers, parser: new PreviewParser(clock, start) }
}

const request = { kind: 'text', file: new Blob(), truncate: false, sheet: 0 } as const

test('each request has a worker, which ends with it', async () => {
  const { clock, workers, parser: files } = parser()
  const shown = files.runPreviewParse(request)
  workers[0]!.answer({ ok: true, text: 'a' })
  await expect(shown).resolves.toMatchObject({ text: 'a' })
  expect(workers[0]!.ended).toBe(true)

  const failed = files.runPreviewParse(request)
  workers[1]!.answer({ ok: false, error: '空工作簿' })
  await expect(failed).rejects.toThrow('空工作簿')
  // Settling stops the waiting, too, whether the answer was good or bad.
  expect(clock.pending).toBe(0)
})

test('a newer request ends the one before it', async () => {
  const { workers, parser: files } = parser()
  const first = files.runPreviewParse(request)
  const second = files.runPreviewParse(request)
  await expect(first).rejects.toMatchObject({ name: 'AbortError' })
  expect(workers.map(({ ended }) => ended)).toEqual([true, false])
  files.cancel()
  await expect(second).rejects.toMatchObject({ name: 'AbortError' })
})

test.each([
  ['a file', undefined, 45_000],
  ['a page of a large workbook', { offset: 0, colOffset: 0 }, 180_000],
])('%s that takes too long is given up', async (_, page, ms) => {
  const { clock, workers, parser: files } = parser()
  const outcome = files
    .runPreviewParse({ ...request, ...(page && { page }) })
    .catch((error: Error) => error.message)
  // One millisecond short of the limit the worker still runs, which pins the limit exactly.
  await clock.advance(ms - 1)
  expect(workers[0]!.ended).toBe(false)
  await clock.advance(1)
  expect(workers[0]!.ended).toBe(true)
  expect(await outcome).toBe('解析超时')
})

test('while the app is behind another one, no file takes too long', async () => {
  vi.useFakeTimers()
  const page = { visibilityState: 'hidden' }
  vi.stubGlobal('document', page)
  const failed = vi.fn()
  new PreviewParser(undefined, () => new FakeWorker()).runPreviewParse(request).catch(failed)
  // Nine hours out of sight count for nothing: after the return, 44 seconds pass without a
  // failure, and the 45th brings it.
  await vi.advanceTimersByTimeAsync(9 * 3_600_000)
  page.visibilityState = 'visible'
  await vi.advanceTimersByTimeAsync(44_000)
  expect(failed).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(failed).toHaveBeenCalledOnce()
})
