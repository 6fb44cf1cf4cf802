/*
 * Drives the upload transport against a stubbed XMLHttpRequest whose handlers the tests call by
 * hand. One test moves a mocked clock on to see the deadline grow with progress; the other hands
 * in finished replies and compares what the promise settles to.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { imUploadTransport } from './imUploadTransport.ts'

afterEach(() => void vi.unstubAllGlobals())

const upload = { auth: { base: '', token: '' }, path: '/', body: {}, timeoutMs: 120_000 }

function openRequest() {
  const request = {
    upload: {} as { onprogress(event: object): void },
    onload: () => {},
    responseText: '',
    status: 0,
    timeout: 0,
    open: () => {},
    setRequestHeader: () => {},
    send: () => {},
  }
  vi.stubGlobal(
    'XMLHttpRequest',
    vi.fn(function make() {
      // A constructor that returns an object makes `new` give that object, so the transport sets
      // its handlers on the very request that the test holds.
      return request
    }),
  )
  return request
}

test('only a line that stands still runs out of time, however slow it is', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const request = openRequest()
  const told: number[] = []
  void imUploadTransport({ ...upload, onUpload: (loaded) => told.push(loaded) })
  expect(request.timeout).toBe(120_000)
  // 100 s after the start at 1000, so the timeout grows to 100,000 + 120,000 = 220,000 ms.
  now.mockReturnValue(101_000)
  request.upload.onprogress({ lengthComputable: true, loaded: 7, total: 9 })
  expect([request.timeout, told]).toEqual([220_000, [7]])
})

test.each([
  [200, '{"nextSeq":2}', { status: 200, body: { nextSeq: 2 } }],
  [200, 'OK', { status: 200, body: {} }],
  [204, '', { status: 204, body: {} }],
  [502, '<html>', { status: 502, body: {} }],
  [200, '<html>', '网络错误'],
])('the reply %i with "%s"', async (status, responseText, expected) => {
  const request = openRequest()
  const reply = imUploadTransport(upload).catch((error: Error) => error.message)
  Object.assign(request, { responseText, status }).onload()
  expect(await reply).toEqual(expected)
})
