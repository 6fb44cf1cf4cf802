/*
 * Follows files out of the app in a plain browser, where saving means clicking a download link or
 * opening the system's share sheet. `watchDownloads` records the links in place of following them,
 * and `answer` plays the network. Together they show when a file is downloaded, when the browser
 * gets the bare address, and when the save must fail with no link clicked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { writeCacheFile } from './cacheFiles.ts'
import { openDownloadSink } from './downloadSink.ts'
import { downloadToCache } from './fileSource.ts'
import { saveToDevice } from './saveToDevice.ts'
import { browserDownload, shareFile } from './shareFile.ts'

/** What the browser was told to download: the name, and the content where the page had it. */
function watchDownloads() {
  const downloads: { name: string; href: string; target: string }[] = []
  // A `function` and not an arrow, because the clicked link arrives as `this`.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({ name: this.download, href: this.href, target: this.target })
  })
  return downloads
}

/**
 * Takes a function that builds the reply, since the body of a Response can be read only once.
 */
const answer = (reply: () => Promise<Response>) => vi.spyOn(window, 'fetch').mockImplementation(reply)
const source = { kind: 'url', url: 'https://files.example.org/a.pdf' } as const

afterEach(() => vi.restoreAllMocks())

test('a file is fetched with its headers and downloaded under its name', async () => {
  const downloads = watchDownloads()
  const request = answer(async () => new Response('hello', { headers: { 'content-length': '5' } }))
  const progress: number[] = []
  const headers = { authorization: 'Bearer x' }
  const result = await saveToDevice(
    { ...source, headers, onProgress: (percent) => progress.push(percent) },
    { name: 'a.pdf' },
  )
  expect(result).toEqual({ where: 'browser', name: 'a.pdf' })
  expect(request).toHaveBeenCalledWith(source.url, expect.objectContaining({ headers }))
  // All 5 of 5 bytes have come, yet the progress stops at 99 rather than 100.
  expect(progress).toEqual([99])
  // Brings the real `fetch` back, which is needed to read the downloaded content from its address.
  // The recorded links stay in the array.
  vi.restoreAllMocks()
  expect(downloads).toMatchObject([{ name: 'a.pdf' }])
  expect(await (await fetch(downloads[0]!.href)).text()).toBe('hello')
})

// The case without a network has headers, which a plain link could not send, so leaving the
// address to the browser is no way out there.
test.each([
  ['a refusal', async () => new Response('{"error":"no"}', { status: 401 }), {}],
  ['no network', async () => Promise.reject(new TypeError('Failed to fetch')), { headers: { a: 'b' } }],
  ['a cancelled download', async () => Promise.reject(new DOMException('', 'AbortError')), {}],
])('%s is no save: what the relay says about it never lands in a file', async (_, reply, more) => {
  const downloads = watchDownloads()
  answer(reply)
  await expect(browserDownload({ ...source, ...more }, 'a.pdf')).rejects.toThrow()
  expect(downloads).toEqual([])
})

test('what only a plain link reaches is left to the browser, beside the app', async () => {
  const downloads = watchDownloads()
  answer(() => Promise.reject(new TypeError('Failed to fetch')))
  await shareFile(source, { name: 'a.pdf' })
  // The recorded address is the file's own and not one made by the page: the page never had the
  // content.
  expect(downloads).toEqual([{ name: 'a.pdf', href: source.url, target: '_blank' }])
})

test('without a network nothing counts as saved', async () => {
  const downloads = watchDownloads()
  answer(() => Promise.reject(new TypeError('Failed to fetch')))
  // A failed fetch from the page's own origin can't be put down to cross-origin rules, so it
  // counts as a network error at once. For the other origin it takes the browser's word that it is
  // offline.
  const save = (url: string) => saveToDevice({ kind: 'url', url }, { name: 'a.pdf' })
  await expect(save('/a.pdf')).rejects.toThrow('网络错误')
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await expect(save(source.url)).rejects.toThrow('网络错误')
  expect(downloads).toEqual([])
})

// AbortError is what the share sheet reports when the user closes it, so a download then would be
// unwanted. NotAllowedError means the browser refused to share, as when the tap is too long ago,
// and the file is downloaded instead.
test.each([
  ['is shared', undefined, 0],
  ['is not shared when its user thinks better of it', 'AbortError', 0],
  ['is downloaded when sharing comes too late', 'NotAllowedError', 1],
])('a file %s', async (_, failure, count) => {
  const downloads = watchDownloads()
  const share = vi.fn(async () => {
    if (failure) throw new DOMException('', failure)
  })
  // `restoreAllMocks` doesn't take these properties away again, so tests that need a browser
  // without sharing have to stand above this one.
  Object.assign(navigator, { canShare: () => true, share })
  await shareFile({ kind: 'blob', blob: new Blob(['a']) }, { name: 'a.png' })
  // The blob has no type, so image/png has to come from the name's ending.
  expect(share.mock.calls).toMatchObject([[{ files: [{ name: 'a.png', type: 'image/png' }] }]])
  expect(downloads).toHaveLength(count)
})

test('a file that was taken out already is no empty download', async () => {
  const downloads = watchDownloads()
  await writeCacheFile('save-x/a.txt', btoa('a'))
  await browserDownload({ kind: 'cache', path: 'save-x/a.txt' }, 'a.txt')
  // The first download took the file out of the cache. The second must fail instead of clicking a
  // link to nothing.
  await expect(browserDownload({ kind: 'cache', path: 'save-x/a.txt' }, 'a.txt')).rejects.toThrow(
    '下载未完成',
  )
  expect(downloads).toHaveLength(1)
  // A path that climbs out of the cache folder is refused.
  await expect(writeCacheFile('../a.txt', '')).rejects.toThrow()
})

test('a stopped download lets go of its stream', async () => {
  const cancel = vi.fn()
  const body = new ReadableStream({
    // The stream never ends by itself, so only the stop asked for below can end the download.
    pull: (controller) => controller.enqueue(new Uint8Array(10)),
    cancel,
  })
  answer(async () => new Response(body))
  let pieces = 0
  // The last argument is asked whether to stop, and first says yes at the sixth time (6 > 5).
  // Besides the AbortError, the stream's own `cancel` must run, or its source would go on holding
  // its resources.
  await expect(downloadToCache(source, 'a', () => ++pieces > 5)).rejects.toMatchObject({ name: 'AbortError' })
  expect(cancel).toHaveBeenCalled()
})

test('a sink hands its file to whoever wants it in place of the user', async () => {
  const deliver = vi.fn()
  // With `deliver` given, the finished file goes to that function as a name and a blob. The folder
  // and the leading dots of the name are gone by then, and the two pieces are joined in the order
  // they were written.
  const sink = openDownloadSink('x/..a.txt', { deliver })
  await sink.write(new TextEncoder().encode('he') as Uint8Array<ArrayBuffer>)
  await sink.write(new TextEncoder().encode('llo') as Uint8Array<ArrayBuffer>)
  await sink.finish()
  const [file] = deliver.mock.calls[0] as [{ name: string; blob: Blob }]
  expect([file.name, await file.blob.text()]).toEqual(['a.txt', 'hello'])
})
