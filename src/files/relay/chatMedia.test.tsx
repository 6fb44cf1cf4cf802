/*
 * Checks how pictures, videos, voice, posters and tickets get from the relay to an address that
 * the page can use. `window.fetch` is replaced: requests for `blob:` addresses still reach the
 * browser, and all others go to `answers`, which sees just the path and query. Each test sets the
 * replies it needs, and the caches are emptied before each one, because the modules under test
 * keep their state between tests.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { hugePicture } from '#shared/media/testHugePicture.ts'
import { purgeImMediaCache } from '../mediaCaches.ts'
import { chatFilePath, docBytesFor, fetchImFileTicket } from './chatFiles.ts'
import {
  forgetImageUrl,
  imageUrlFor,
  isHugeImage,
  loadVideoPoster,
  rememberImageUrl,
  resolvedImageUrl,
  videoObjectUrl,
  voiceObjectUrl,
} from './chatMedia.ts'
import { cachedThumbnail, thumbnailFor } from './thumbnails.ts'

const ctl = { httpAuth: () => ({ base: 'https://relay.example.org', token: 'x' }) }
const signedOut = { httpAuth: () => null }
/**
 * Taken before the spy is in place, so that `isAlive` and the type checks read object URLs for
 * real.
 */
const realFetch = window.fetch.bind(window)
const answers = vi.fn<(path: string) => Promise<Response> | Response>()

/**
 * Fetching an object URL fails once it has been revoked.
 */
const isAlive = (url: string) =>
  realFetch(url).then(
    () => true,
    () => false,
  )

async function picture(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height)
  // Browsers may refuse to encode a canvas that never had a context.
  canvas.getContext('2d')
  return canvas.convertToBlob({ type: 'image/png' })
}

beforeEach(async () => {
  vi.restoreAllMocks()
  answers.mockReset()
  vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    const url = new URL(String(input))
    return url.protocol === 'blob:' ? realFetch(input, init) : answers(url.pathname + url.search)
  })
  // Without a kind this clears pictures, posters, videos and voice alike. Ids that were found to
  // be huge stay marked, so such a test needs an id of its own.
  await purgeImMediaCache()
})

test('a picture is loaded once for everybody, with the type of its name', async () => {
  answers.mockImplementation(() => new Response('<script>', { headers: { 'content-type': 'text/html' } }))
  const [one, two] = await Promise.all([imageUrlFor(ctl, 'a', 'a.gif'), imageUrlFor(ctl, 'a', 'a.gif')])
  expect(one).toBe(two)
  expect(answers.mock.calls).toEqual([['/app/im/file/a']])
  // The relay said `text/html`; the type comes from the ending `.gif` instead.
  expect((await realFetch(one!)).headers.get('content-type')).toBe('image/gif')
  expect(resolvedImageUrl('a')).toBe(one)
  forgetImageUrl('a')
  // Forgetting drops the object URL, so the next call has to make a new one.
  expect(await imageUrlFor(ctl, 'a', 'a.gif')).not.toBe(one)
})

test('a small file with giant dimensions is no picture, and isn’t fetched again', async () => {
  answers.mockImplementation(() => new Response(hugePicture))
  expect(await imageUrlFor(ctl, 'giant', 'a.png')).toBeNull()
  expect(isHugeImage('giant')).toBe(true)
  // The first call has put the id among the huge ones, which `drawableUrl` looks at before it
  // loads anything.
  expect(await imageUrlFor(ctl, 'giant', 'a.png')).toBeNull()
  expect(answers).toHaveBeenCalledOnce()
})

test.each([
  ['a refusal', () => new Response('', { status: 410 })],
  ['a broken network', () => Promise.reject(new TypeError('offline'))],
])('%s gives no picture, and the next one who asks tries again', async (_, reply) => {
  // Just the first request gets the failing reply. The second call finds a picture, which shows
  // that the failure wasn't kept.
  answers.mockImplementationOnce(reply).mockImplementation(() => new Response('GIF89a;'))
  expect(await imageUrlFor(ctl, 'a', 'a.gif')).toBeNull()
  expect(await imageUrlFor(ctl, 'a', 'a.gif')).toMatch(/^blob:/)
})

test('clearing the pictures gives back what is shown and drops what is on its way', async () => {
  answers.mockImplementation(() => new Response('GIF89a;'))
  const shown = await imageUrlFor(ctl, 'shown', 'a.gif')
  // Not awaited yet, so the purge comes while this load is under way. `drawableUrl` then finds
  // that its address is no longer the known one and returns null.
  const late = imageUrlFor(ctl, 'late', 'a.gif')
  await purgeImMediaCache('image')
  expect(await late).toBeNull()
  expect(await isAlive(shown!)).toBe(false)
})

test('a picture that is being sent keeps its address when the relay gives it an id', async () => {
  // Nothing is remembered for this local id yet, and the relay is never asked for one.
  expect(await imageUrlFor(ctl, 'local:1', 'a.png')).toBeNull()
  const url = URL.createObjectURL(new Blob(['x']))
  rememberImageUrl('local:1', Promise.resolve(url))
  rememberImageUrl('f-1', Promise.resolve(url))
  // Replaces the address under the local id. `f-1` still holds the old one, so that must not be
  // revoked.
  rememberImageUrl('local:1', Promise.resolve(URL.createObjectURL(new Blob(['y']))))
  expect(await imageUrlFor(ctl, 'f-1', 'a.png')).toBe(url)
  expect(await isAlive(url)).toBe(true)
  expect(answers).not.toHaveBeenCalled()
})

test('two videos are held at most, and a missing sign-in is told', async () => {
  answers.mockImplementation(() => new Response('video'))
  const urls = []
  // Opened one after another to fix their order: with room for two, `c` pushes out `a`.
  for (const id of ['a', 'b', 'c']) urls.push(await videoObjectUrl(ctl, id, 'a.webm'))
  expect(await Promise.all(urls.map(isAlive))).toEqual([false, true, true])
  await expect(voiceObjectUrl(signedOut, 'v', 'a.m4a')).rejects.toThrow('请先登录')
  expect(await docBytesFor(signedOut, 'd', 1)).toBeNull()
  // The failed voice isn't kept, so the same id `v` can be asked for again with each new reply.
  answers.mockImplementation(() => new Response('', { status: 500 }))
  await expect(voiceObjectUrl(ctl, 'v', 'a.m4a')).rejects.toThrow('下载失败(HTTP 500)')
  answers.mockRejectedValue(new TypeError('Failed to fetch'))
  await expect(voiceObjectUrl(ctl, 'v', 'a.m4a')).rejects.toThrow('网络错误')
})

test('posters are made one at a time, and a failed one is made again', async () => {
  answers.mockImplementation(() => new Response('video'))
  let running = 0
  const make = vi.fn(async () => {
    // A second run that overlaps would make this 2 and throw. `loadVideoPoster` turns that into
    // null, so it shows up in the comparison of the metas below.
    expect(++running).toBe(1)
    await new Promise((resolve) => setTimeout(resolve, 5))
    running--
    return { bytes: new Blob(['jpeg']), durationMs: 5, width: 4, height: 3 }
  })
  const [a, b] = await Promise.all(['a', 'b'].map((id) => loadVideoPoster(ctl, id, make)))
  expect([a?.meta, b?.meta]).toEqual(Array(2).fill({ durationMs: 5, width: 4, height: 3 }))
  const failing = vi.fn(async () => undefined)
  expect(await loadVideoPoster(ctl, 'c', failing)).toBeNull()
  // The same id works now, since a load without a poster leaves nothing behind.
  expect(await loadVideoPoster(ctl, 'c', make)).not.toBeNull()
})

test('a large picture gets a small copy, a small one stays as it is', async () => {
  const sizes = await Promise.all(
    (
      [
        [1440, 200],
        [300, 200],
      ] as const
    ).map(async ([width, height]) => {
      const url = URL.createObjectURL(await picture(width, height))
      const image = new Image()
      image.src = await thumbnailFor(url, `thumb-${width}`)
      await image.decode()
      return [image.naturalWidth, image.naturalHeight, (await (await realFetch(image.src)).blob()).type]
    }),
  )
  // 1440 × 200 is halved to 720 × 100 and becomes a JPEG; 300 × 200 keeps its size and its PNG
  // type.
  expect(sizes).toEqual([
    [720, 100, 'image/jpeg'],
    [300, 200, 'image/png'],
  ])
  // A picture that can't be read gets its own address back, and that isn't cached as a thumbnail.
  expect(await thumbnailFor('blob:broken', 'broken')).toBe('blob:broken')
  expect(cachedThumbnail('broken')).toBeUndefined()
})

test('an id from outside never leads to another address of the relay', async () => {
  // Ids of nothing but up to two dots have no path. In the last one the slashes are encoded, so it
  // stays a single segment.
  expect(['..', '.', '', 'a/../../account'].map(chatFilePath)).toEqual([
    undefined,
    undefined,
    undefined,
    '/app/im/file/a%2F..%2F..%2Faccount',
  ])
  expect(await imageUrlFor(ctl, '..', 'a.png')).toBeNull()
  // A ticket must be a path that starts with `/`. A full address is refused although the status is
  // 200, hence the text of the error.
  answers.mockImplementation(() => new Response('{"url":"https://evil.example.org/"}'))
  await expect(fetchImFileTicket(ctl, 'a')).rejects.toThrow('视频加载失败(HTTP 200)')
  answers.mockImplementation(() => new Response('{"url":"/f?t=1","expiresAt":5}'))
  const ticket = await fetchImFileTicket(ctl, 'a', { conv: 'g:1', seq: 2 })
  expect(ticket).toEqual({ url: 'https://relay.example.org/f?t=1', expiresAt: 5 })
  expect(answers).toHaveBeenLastCalledWith('/app/im/file/a/url?conv=g%3A1&seq=2')
})
