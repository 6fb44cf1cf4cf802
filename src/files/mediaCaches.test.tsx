/*
 * Runs the two media caches against the browser's real Cache storage, with their index in an
 * in-memory key-value store. A helper for each cache hands out a ready cache and an `open` that
 * builds another over the same shelf name and store, which stands in for a reloaded page. Mostly
 * the count of calls to the fetcher or reader shows whether an answer came from the cache. Storing
 * goes on after the caller has its file, so the tests poll for a stored file, and wait a fixed
 * while to show that nothing was stored.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { HostMediaCache } from './computer/HostMediaCache.ts'
import { ResponseShelf } from './ResponseShelf.ts'
import { ImMediaCache } from './relay/ImMediaCache.ts'

/**
 * With the default end this is 11 bytes (2 + 2 + 2 + 3 + 2), the size that the voice file's
 * statistics show below. `jpeg([])` leaves out the end marker 0xff 0xd9 and so plays a picture
 * that broke off after 9 bytes.
 */
const jpeg = (end = [0xff, 0xd9]) => new Uint8Array([0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 2, 3, ...end])
const stored = () => caches.keys().then((names) => names.filter((name) => name.startsWith('test-')))

// Cache storage outlives a test while each test's index starts empty, so leftovers would break the
// check that no store remains.
beforeEach(async () => {
  for (const name of await stored()) await caches.delete(name)
})

function chatFiles(reply: () => Response = () => new Response(jpeg())) {
  const store = memoryKeyValue()
  const fetcher = vi.fn(async () => reply())
  let now = 1000
  // Every reading of this clock is later than the one before, so no two entries share a time. It
  // starts above zero because a `fullAt` of 0 means that the phone isn't full.
  const open = () => new ImMediaCache({ shelf: new ResponseShelf('test-im'), store, now: () => ++now })
  return { cache: open(), open, store, fetcher }
}

/** The cache stores beside the caller. */
const keeps = (cache: ImMediaCache, count: number) =>
  vi.waitFor(() => expect(cache.stats().count).toBe(count))

test('a chat file is fetched once and outlives the page, without a type of its own', async () => {
  const html = () => new Response(jpeg(), { headers: { 'content-type': 'text/html' } })
  const { cache, open, fetcher } = chatFiles(html)
  // Both readers ask before any reply is there, so the single call of the fetcher shows that they
  // share one request. The id holds a slash, dots and a question mark, which would change an
  // address if they were put into it as they are.
  const readers = Array.from({ length: 2 }, () => cache.fetch('a/../b?', 'image', fetcher))
  expect((await Promise.all(readers)).map((file) => file instanceof Blob)).toEqual([true, true])
  await keeps(cache, 1)
  const again = (await open().fetch('a/../b?', 'image', fetcher)) as Blob
  expect(new Uint8Array(await again.arrayBuffer())).toEqual(jpeg())
  // The server said text/html, but the stored copy comes back without a type, so nothing
  // downstream can take it for a page.
  expect(again.type).toBe('')
  expect(fetcher).toHaveBeenCalledTimes(1)
})

test.each([
  ['part of a file', () => new Response(jpeg(), { status: 206 }), true],
  ['a picture that was cut off', () => new Response(jpeg([])), true],
  [
    'a hotel’s sign-in page',
    () => new Response('\n<html>', { headers: { 'content-type': 'text/html' } }),
    true,
  ],
  ['a refusal', () => new Response('gone', { status: 410 }), false],
])('%s is handed on and not kept', async (_, reply, isBlob) => {
  // Only the refusal gives the caller something other than a Blob. The other three replies are
  // handed on, yet the second fetch has to ask again, which makes two calls and a count of 0.
  const { cache, fetcher } = chatFiles(reply)
  expect((await cache.fetch('a', 'image', fetcher)) instanceof Blob).toBe(isBlob)
  // Storing happens beside the caller, so a wrongly kept file would show up only after a moment.
  // Without this wait the test could pass too early.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await cache.fetch('a', 'image', fetcher)
  expect(fetcher).toHaveBeenCalledTimes(2)
  expect(cache.stats().count).toBe(0)
})

test('clearing one kind leaves the others, and a file that is on its way comes too late', async () => {
  const { cache, fetcher } = chatFiles()
  const heard = vi.fn()
  cache.onPurge(heard)
  await cache.fetch('picture', 'image', fetcher)
  await cache.fetch('voice', 'voice', fetcher)
  await keeps(cache, 2)
  await cache.purge('image')
  expect(heard).toHaveBeenCalledWith('image')
  expect(cache.stats().byKind).toMatchObject({ image: { count: 0 }, voice: { count: 1, bytes: 11 } })

  // Holds the reply back until the test lets it go. `arrive` is set once the cache really calls
  // the fetcher, so the wait below makes sure that the request is under way before everything is
  // purged.
  let arrive: ((reply: Response) => void) | undefined
  const late = cache.fetch('late', 'image', () => new Promise((resolve) => (arrive = resolve)))
  await vi.waitFor(() => expect(arrive).toBeDefined())
  await cache.purge()
  arrive!(new Response(jpeg()))
  await late
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(cache.stats().count).toBe(0)
  // A purge without a kind takes the store itself away, and the late reply must not create it
  // again.
  expect(await stored()).toEqual([])
})

test('what somebody was waiting for isn’t handed to whoever uses the phone after them', async () => {
  const { cache, fetcher } = chatFiles()
  const waiting = vi.fn(() => new Promise<Response>(() => {}))
  // This promise never settles, so awaiting it would hang the test. The fetch after the purge must
  // not join it, though it has the same id and kind.
  void cache.fetch('a', 'image', waiting)
  await vi.waitFor(() => expect(waiting).toHaveBeenCalled())
  await cache.purge()
  await cache.fetch('a', 'image', fetcher)
  expect(fetcher).toHaveBeenCalledOnce()
})

test('a full phone is remembered until something is cleared, and what it cleared away itself is struck off', async () => {
  const { cache, open, fetcher } = chatFiles()
  await cache.fetch('a', 'doc', fetcher)
  await keeps(cache, 1)
  // Every write now fails as on a full disk. The file "b" still reaches its caller, and only the
  // time of the failure is noted.
  const full = vi.spyOn(Cache.prototype, 'put').mockRejectedValue(new DOMException('', 'QuotaExceededError'))
  await cache.fetch('b', 'doc', fetcher)
  await vi.waitFor(() => expect(cache.fullAt()).toBeGreaterThan(0))
  full.mockRestore()
  // No video is stored, yet clearing that kind is enough to reset the mark.
  await cache.purge('video')
  expect(cache.fullAt()).toBe(0)
  // Removes the store behind the index's back, as a browser short of room may do. The index still
  // lists "a" until `resync` compares it with what is really there.
  await caches.delete('test-im')
  expect(await open().resync()).toMatchObject({ count: 0, oldestAt: null })
})

/**
 * A path whose contents the cache takes as fixed: it is kept over a restart and whatever the
 * edition, unlike /tmp/chart.png below.
 */
const lasting = `/tmp/${'a'.repeat(40)}.png`

function computer(preview = true) {
  // Two different payloads show which variant was read from the computer.
  const read = vi.fn(async (params: { preview?: 1 }) => ({
    dataBase64: params.preview ? 'cHJldmlldw==' : 'ZnVsbA==',
    mediaType: 'image/png',
    preview: params.preview === 1,
  }))
  const store = memoryKeyValue()
  const open = () => new HostMediaCache({ shelf: new ResponseShelf('test-host'), store })
  const request = { account: 'ann', host: 'mac', path: lasting, read, previewSupported: async () => preview }
  return { cache: open(), open, request, read, store }
}

// Reads add up as follows: one for the preview, one for the two full loads together, none after
// the restart, then one by each of two caches for /tmp/chart.png, which makes 4.
test('a full picture serves as a preview, also after a restart; a changing file is asked for again', async () => {
  const { cache, open, request, read, store } = computer()
  expect(await cache.load({ ...request, variant: 'preview' })).toMatchObject({ preview: true })
  const [full, same] = await Promise.all([
    cache.load({ ...request, variant: 'full' }),
    cache.load({ ...request, variant: 'full' }),
  ])
  expect(full).toBe(same)
  expect(read).toHaveBeenCalledTimes(2)
  // The index is written after the callers are served. Opening the next cache before both rows are
  // in it would make the restart miss a picture.
  await vi.waitFor(() => expect(JSON.parse(store.get('tovra.host.media.idx') ?? '[]')).toHaveLength(2))
  const restarted = open()
  expect(await restarted.load({ ...request, variant: 'full' })).toEqual({
    mediaType: 'image/png',
    dataBase64: 'ZnVsbA==',
  })
  expect(read).toHaveBeenCalledTimes(2)
  await restarted.load({ ...request, path: '/tmp/chart.png', variant: 'full' })
  await open().load({ ...request, path: '/tmp/chart.png', variant: 'full' })
  expect(read).toHaveBeenCalledTimes(4)
})

test('a file that was written anew under its old name is asked for again', async () => {
  const { cache, request, read } = computer()
  const load = (path: string, edition: string) => cache.load({ ...request, path, edition, variant: 'full' })
  // The second m1 is answered from the cache and m2 is read anew, so three loads make two reads.
  // For the lasting path both editions together add just one, which makes 3.
  for (const edition of ['m1', 'm1', 'm2']) await load('/tmp/chart.png', edition)
  expect(read).toHaveBeenCalledTimes(2)
  for (const edition of ['m1', 'm2']) await load(lasting, edition)
  expect(read).toHaveBeenCalledTimes(3)
})

test('after a clearing nothing is left, not even what was on its way', async () => {
  const { cache, request, store } = computer()
  const load = cache.load({ ...request, variant: 'full' })
  await cache.clear()
  // Whoever asked before the clearing still gets the picture; it just leaves no trace in the
  // index.
  expect(await load).not.toBeNull()
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(store.get('tovra.host.media.idx')).toBeUndefined()
})

test('the picture used longest ago makes room when there are too many bytes', async () => {
  const { cache, request, store } = computer()
  // Together the rows claim 160 MiB, which is too much, while 60 MiB and the small new picture
  // fit. The row with the lowest `t` goes first.
  const rows = [
    { k: '/host/old', b: 100 * 1024 * 1024, t: 1 },
    { k: '/host/newer', b: 60 * 1024 * 1024, t: 2 },
  ]
  // The cache was built before these rows were set, so the test relies on the index being read no
  // earlier than the first load.
  store.set('tovra.host.media.idx', JSON.stringify(rows))
  await cache.load({ ...request, variant: 'full' })
  const kept = () => (JSON.parse(store.get('tovra.host.media.idx')!) as { k: string }[]).map(({ k }) => k)
  await vi.waitFor(() => expect(kept()).toEqual(['/host/newer', expect.stringContaining('/full/')]))
})
