/*
 * Runs `DriveDownloads` and `DriveThumbnails` against a faked `fetch`, sink and sign-in. `phone`
 * wires these up: the relay's answer gives the address, `fetched` decides what comes from there,
 * and `said` collects the texts in their order.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { DriveDownloads } from './DriveDownloads.ts'
import { DriveThumbnails } from './DriveThumbnails.ts'
import type { DriveFile } from './records.ts'

afterEach(() => vi.unstubAllGlobals())

const film: DriveFile = { id: 'f1', name: 'film.mp4', size: 4, image: false }

/** A phone that collects what it downloads, from an address that answers as the test wants it. */
function phone(
  fetched: () => Promise<Response>,
  answer: Answer = { ok: { url: 'https://relay.example.org/f1' } },
) {
  const request = vi.fn((_url: string, _init?: RequestInit) => fetched())
  vi.stubGlobal('fetch', request)
  const sink = { write: vi.fn(async () => {}), finish: vi.fn(async () => {}), discard: vi.fn(async () => {}) }
  const signIn = {
    // Stands for the question about the address; the file itself goes through the stubbed `fetch`.
    ask: async () => answer,
    ctl: { httpAuth: () => null } as never,
    isCurrent: () => true,
  }
  const downloads = new DriveDownloads(signIn, new ManualClock(), () => sink)
  const said: string[] = []
  const download = () => downloads.download(film, undefined, (text) => said.push(text))
  return { download, downloads, request, said, sink }
}

test('a file that is on its way isn’t fetched again', async () => {
  let arrive = (_: Response) => {}
  // Holds the file back until `arrive` is called, so that the second download falls into the
  // first.
  const reply = new Promise<Response>((resolve) => {
    arrive = resolve
  })
  const { download, downloads, request, said, sink } = phone(() => reply)
  const first = download()
  // This must return while the first still waits. If it waited along, the test would hang here, as
  // `arrive` is called further down.
  await download()
  expect(downloads.snapshot().running).toMatchObject([{ name: 'film.mp4', percent: 0 }])
  arrive(new Response('film'))
  await first
  expect(request).toHaveBeenCalledOnce()
  expect(request.mock.lastCall?.[1]?.headers).toBeUndefined()
  expect(sink.finish).toHaveBeenCalledOnce()
  expect(downloads.snapshot().running).toEqual([])
  expect(said).toEqual(['开始下载 film.mp4'])
})

test.each([
  ['refused', async () => new Response('', { status: 403 }), '下载失败 (HTTP 403)'],
  ['cut off', async () => Promise.reject(new TypeError('Failed to fetch')), '网络错误'],
])('one that is %s is told of, and what came of it is thrown away', async (_, fetched, text) => {
  const { download, downloads, said, sink } = phone(fetched)
  await download()
  // The last text is looked at, because the start was announced before the fetch failed.
  expect(said.at(-1)).toBe(text)
  expect(sink.discard).toHaveBeenCalledOnce()
  expect(downloads.snapshot().running).toEqual([])
})

test('whoever doesn’t want the file after all hears nothing of it', async () => {
  const { download, said, sink } = phone(async () => new Response('film'))
  // The file has come whole, and it is the last step that is called off. The empty text takes the
  // start notice away without reporting an error.
  sink.finish.mockRejectedValue(Object.assign(new Error('cancelled'), { code: 'SHARE_CANCELLED' }))
  await download()
  expect(said.at(-1)).toBe('')
})

test('a download ends with the sign-in, and says nothing to the next one', async () => {
  const { download, said, sink } = phone(async () => {
    // The sign-in ends between the request and its response, so the bytes come too late: nothing
    // is finished, and no error follows the start notice.
    endGeneration()
    return new Response('film')
  })
  await download()
  expect(sink.finish).not.toHaveBeenCalled()
  expect(said).toEqual(['开始下载 film.mp4'])
})

test('a small picture that didn’t come is asked for with the next look, and one that came isn’t', async () => {
  const answers: Answer[] = [{ error: '网络错误' }, { ok: { url: 'https://files.example.org/a' } }]
  const ask = vi.fn(async () => answers.shift())
  const thumbnails = new DriveThumbnails({ ask, ctl: { httpAuth: () => null } as never }, undefined)
  const seen: unknown[] = []
  // The first look fails and forgets that it asked, the second asks again and gets the address,
  // the third finds the id among those asked for. That makes two requests for three looks.
  for (let looks = 0; looks < 3; looks++) {
    thumbnails.want([{ ...film, image: true }])
    await settled()
    seen.push(thumbnails.snapshot().urls)
  }
  expect(seen).toEqual([{}, ...Array(2).fill({ f1: 'https://files.example.org/a' })])
  expect(ask).toHaveBeenCalledTimes(2)
})
