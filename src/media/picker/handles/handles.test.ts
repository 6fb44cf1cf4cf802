/*
 * Checks how library and browser handles read, fail, retry and are released, without a phone or a
 * network. pick builds a handle over a scripted hub, a scripted fetch and a manual clock, and
 * returns the mocks for counting calls; readOf runs one whole read on it and gives its outcome
 * with the time it took. The jobs are real ExportJobs, so cancelling and releasing reach the fake
 * plugin and show up in calls.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type {
  ExportEnd,
  LibraryItem,
  MediaExportOptions,
  MediaLibraryPlugin,
} from '#platform/plugins/mediaLibrary.ts'
import { ExportJob, type ExportPlugin } from '../library/MediaExportHub.ts'
import { pickedFromAlbum, readAlbumPick } from './albumPick.ts'
import {
  attachmentMime,
  attachmentSize,
  isImageAttachment,
  isVideoAttachment,
  openChunkSource,
} from './attachments.ts'
import { createFileHandle } from './FileHandle.ts'
import { createLibraryHandle } from './libraryHandle.ts'

const exportedUrl = (id: string) => `http://localhost/_tovra_media/${'a'.repeat(22)}/x/${id}/a.jpg`
const wholeJpeg = [0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 0xff, 0xd9]
/**
 * Seven of the nine bytes: the closing FF D9 is missing, so the picture counts as partial.
 */
const halfJpeg = wholeJpeg.slice(0, -2)

/**
 * 'waits' leaves the job without an end.
 */
type Answer = Partial<ExportEnd> | 'waits'
/**
 * An array is the body of a 200 reply, a number its HTTP status, and 0 a connection that fails.
 */
type Reply = number[] | number

interface Script {
  exports?: Answer[]
  replies?: Reply[]
  item?: Partial<LibraryItem>
  options?: Partial<MediaExportOptions>
}

/** A picture whose exports and reads go as the script says; the last of each goes on for ever. The app is in front. */
function pick({ exports = [{ ok: true }], replies = [wholeJpeg], item, options }: Script = {}) {
  const clock = new ManualClock()
  const calls: string[] = []
  let made = 0
  const plugin = {
    cancelExport: async () => void calls.push('cancel'),
    releaseExport: async () => void calls.push('release'),
  } as unknown as ExportPlugin
  const start = vi.fn(async (id: string) => {
    const exportId = `e${++made}`
    const job = new ExportJob(plugin, exportId, id, () => {})
    // With two answers the exports 1, 2 and 3 take the indexes 0, 1 and 1.
    const answer = exports[Math.min(made, exports.length) - 1]!
    const media = { url: exportedUrl(exportId), name: 'a.jpg', mime: 'image/jpeg', size: 9 }
    // The answer is spread last and can override ok or the item. take compares only id, so the
    // empty exportId doesn't matter.
    if (answer !== 'waits') job.take({ exportId: '', id, ok: true, item: media, ...answer })
    return job
  })
  const inSight = vi.fn(async () => {})
  let asked = 0
  const fetchImpl = vi.fn(async () => {
    const reply = replies[Math.min(++asked, replies.length) - 1]!
    if (reply === 0) throw new Error('no route')
    return typeof reply === 'number'
      ? new Response(null, { status: reply })
      : new Response(new Uint8Array(reply), { status: 200 })
  })
  const handle = createLibraryHandle(
    { id: 'a', kind: 'image', ...item },
    {
      hub: { start },
      exportOptions: { mode: 'original', stripGps: true, video: 'original', ...options },
      fetchImpl: fetchImpl as unknown as typeof fetch,
      clock,
      inSight,
    },
  )
  return { handle, clock, start, fetchImpl, calls, inSight }
}

/**
 * v counts in seconds here. 100 seconds back is old enough that the cases below expect no waiting
 * for a picture to be finished.
 */
const longAgo = { v: Math.floor(new ManualClock().now() / 1000) - 100 }
/** The app never called it off. */
const interrupted = { ok: false, reason: 'cancelled' }
const writing = { ok: false, reason: 'decode_failed', detail: 'not_ready' }

/** What a read ends with, and how long it took. */
async function readOf(script: Script) {
  const { handle, clock } = pick(script)
  const start = clock.now()
  let ms = -1
  // The time is noted as the read settles, because the clock then runs on to the full 20 seconds.
  const read = handle.readFile().then((result) => {
    ms = clock.now() - start
    return result
  })
  // The standard waits add up to 8000 ms, so 20 seconds outlast even a read that uses them all.
  await clock.advance(20_000)
  const { ok, ...more } = await read
  // A failure of reason not_ready and detail partial becomes "not_ready partial".
  return [ok ? 'ok' : Object.values(more).join(' '), ms]
}

describe('a picture of the library', () => {
  // Each row has a name, a script, the outcome and the milliseconds of the manual clock. Three
  // retries take 200 + 300 + 500 = 1000 and two take 500; 8000 means that all eight waits were
  // used up, and 0 that the read ended or was repeated without a wait.
  test.each<[string, Script, string, number]>([
    ['is read at once', {}, 'ok', 0],
    [
      'is waited for while the camera writes it',
      { exports: [writing, writing, writing, { ok: true }] },
      'ok',
      1000,
    ],
    ['that is never written is given up', { exports: [writing] }, 'not_ready not_ready', 8000],
    [
      'that nobody writes any more isn’t waited for',
      { exports: [writing], item: longAgo },
      'decode_failed not_ready',
      0,
    ],
    ['that is half there is read again', { replies: [halfJpeg, [], wholeJpeg] }, 'ok', 500],
    ['that stays half there is not ready', { replies: [halfJpeg] }, 'not_ready partial', 8000],
    ['that will never be whole fails', { replies: [halfJpeg], item: longAgo }, 'read_failed incomplete', 0],
    ['that is empty for good fails', { replies: [[]], item: longAgo }, 'read_failed empty', 0],
    ['that has gone for good is gone', { replies: [404] }, 'gone http_404', 0],
    ['that is forbidden isn’t asked for again', { replies: [403] }, 'read_failed HTTP 403', 0],
    ['survives a server that is busy', { replies: [503, 429, wholeJpeg] }, 'ok', 500],
    ['tells why it can’t be reached', { replies: [0] }, 'read_failed no route', 8000],
    ['is read anew after interruptions', { replies: [0, 0, wholeJpeg], item: longAgo }, 'ok', 0],
    ['is exported anew after interruptions', { exports: [interrupted, interrupted, { ok: true }] }, 'ok', 0],
    [
      'isn’t fetched from elsewhere',
      { exports: [{ item: { url: 'https://example.org/x/e/a.jpg', name: 'a.jpg', mime: '', size: 9 } }] },
      'read_failed unexpected export url',
      0,
    ],
    ['that is interrupted for ever fails', { exports: [interrupted] }, 'read_failed interrupted', 0],
  ])('%s', async (_, script, outcome, ms) => expect(await readOf(script)).toEqual([outcome, ms]))

  test('is exported once for all who want it, and anew after a failure', async () => {
    const { handle, start } = pick({ exports: [{ ok: false, reason: 'no_space' }, { ok: true }] })
    // Both calls are made before the export ends, so they share it and its failure.
    const reads = await Promise.all([handle.readFile(), handle.chunkSource()])
    expect(reads.map(({ ok }) => ok)).toEqual([false, false])
    expect(start).toHaveBeenCalledTimes(1)
    // The failure isn't kept, but a successful read is: the second call returns the same result
    // object.
    const [first, second] = [await handle.readFile(), await handle.readFile()]
    expect([first.ok, second === first, start.mock.calls.length]).toEqual([true, true, 2])
  })

  test('is read anew only once the app is in front again, unless nobody wants it any more', async () => {
    const { handle, inSight, start, calls } = pick({ exports: [interrupted, interrupted, { ok: true }] })
    let comeToFront = () => {}
    inSight.mockImplementation(
      () =>
        new Promise<void>((resolve) => {
          // Each wait puts its own resolver here, so comeToFront ends the latest one.
          comeToFront = resolve
        }),
    )
    const read = handle.readFile()
    await settled()
    expect([start.mock.calls.length, calls]).toEqual([1, ['release']])
    comeToFront()
    await settled()
    expect(start).toHaveBeenCalledTimes(2)
    handle.release()
    // The second wait ends after the release, and no third export may start.
    comeToFront()
    expect(await read).toEqual({ ok: false, reason: 'cancelled' })
    expect(start).toHaveBeenCalledTimes(2)
  })

  test('whose exported file the phone has cleared away is exported anew, once for all who read it', async () => {
    const { handle, start } = pick({ replies: [404, 404, wholeJpeg] })
    const opened = await handle.chunkSource()
    if (!opened.ok) throw new Error('not exported')
    const { slice } = opened.source
    // Both parts get a 404 for the first file; one second export then serves both.
    const parts = await Promise.all([slice(0, 9), slice(0, 9)])
    expect(parts.map(({ length }) => length)).toEqual([9, 9])
    expect([(await handle.readFile()).ok, start.mock.calls.length]).toEqual([true, 2])
  })

  test('whose exported file comes out otherwise doesn’t go on in the middle of it', async () => {
    // Eight bytes instead of nine: parts already read wouldn't fit the new file. The open source
    // therefore fails with its 404, while a fresh readFile still succeeds.
    const otherwise = { url: exportedUrl('e2'), name: 'a.jpg', mime: 'image/jpeg', size: 8 }
    const { handle } = pick({ exports: [{ ok: true }, { item: otherwise }], replies: [404, wholeJpeg] })
    const opened = await handle.chunkSource()
    await expect(opened.ok && opened.source.slice(0, 9)).rejects.toThrow('range 0-8: HTTP 404')
    expect((await handle.readFile()).ok).toBe(true)
  })

  test('can be had anew from its record alone', async () => {
    // The trip through JSON leaves only what a stored record would keep.
    const album = JSON.parse(JSON.stringify(pick({ item: { size: 9, v: 7 } }).handle.album))
    // An explicit undefined makes the default parameter ask mediaLibraryPlugin(), which has none
    // to give here.
    const [again, browser] = [{} as MediaLibraryPlugin, undefined].map((plugin) =>
      pickedFromAlbum(readAlbumPick(album)!, plugin),
    )
    expect(again).toMatchObject({ id: 'a', name: `IMG_${album.addedAt}.jpg`, size: 9, album })
    expect(await browser!.readFile()).toEqual({ ok: false, reason: 'gone' })
    for (const broken of [undefined, { ...album, id: '' }, { ...album, exportOptions: { mode: 'original' } }])
      expect(readAlbumPick(broken)).toBeUndefined()
  })

  test('is let go of in the middle of its export', async () => {
    const { handle, calls } = pick({ exports: ['waits'] })
    const read = handle.readFile()
    await settled()
    handle.release()
    handle.release()
    expect(await read).toEqual({ ok: false, reason: 'cancelled' })
    expect(await handle.chunkSource()).toEqual({ ok: false, reason: 'cancelled' })
    expect(calls).toEqual(['cancel', 'release'])
  })

  test('gives its bytes in parts, also when the system interrupts that', async () => {
    const { handle, fetchImpl, inSight } = pick({ replies: [0, wholeJpeg, wholeJpeg, [1]] })
    const opened = await openChunkSource(handle)
    if (!opened.ok || opened.source instanceof File) throw new Error('no parts')
    const { source } = opened
    // The end is cut to the size of 9, which makes end=8 in the request, as its end is inclusive.
    expect([...(await source.slice(0, 99))]).toEqual(wholeJpeg)
    expect(inSight).toHaveBeenCalledTimes(1)
    expect(await source.slice(9, 9)).toHaveLength(0)
    // A 200 means the whole file instead of the part, so it is refused unless the part is the
    // whole.
    await expect(source.slice(2, 5)).rejects.toThrow('range 2-4: HTTP 200')
    await expect(source.slice(0, 9)).rejects.toThrow('range 0-8: got 1 bytes')
    // Four requests: the first is repeated after the failed connection, and the empty slice asks
    // for nothing.
    expect(fetchImpl.mock.calls.map(([asked]: unknown[]) => String(asked).split('?')[1])).toEqual([
      'start=0&end=8',
      'start=0&end=8',
      'start=2&end=4',
      'start=0&end=8',
    ])
    handle.release()
    await expect(source.slice(0, 9)).rejects.toThrow('cancelled')
  })

  test('that is a video for an AI must be what was asked for', async () => {
    // The script exports a JPEG, which isn't a container that original-bytes accepts.
    const script = { item: { kind: 'video' }, options: { video: 'original-bytes' } } as const
    expect(await readOf(script)).toEqual(['read_failed 视频导出容器不受支持', 0])
  })
})

test('a file of the browser is one, whatever it calls itself', async () => {
  const handle = createFileHandle(new File(['abc'], 'clip.MOV'))
  // The File has no type, so the kind comes from the ending .MOV while the mime stays general.
  expect([handle.kind, handle.mime]).toEqual(['video', 'application/octet-stream'])
  const opened = await openChunkSource(handle)
  expect(opened).toMatchObject({ ok: true, name: 'clip.MOV', size: 3, source: handle.file })
  expect([attachmentSize(handle), attachmentMime(handle), isImageAttachment(handle)]).toEqual([
    3,
    'application/octet-stream',
    false,
  ])
  expect(isImageAttachment(new File([], 'a.JPEG'))).toBe(true)
  expect(isVideoAttachment(new File([], 'clip.MOV'))).toBe(true)
})
