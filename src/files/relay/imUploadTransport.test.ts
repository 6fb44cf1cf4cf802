import { afterEach, expect, test, vi } from 'vitest'
import { imUploadTransport } from './imUploadTransport.ts'

afterEach(() => void vi.unstubAllGlobals())

test('only a line that stands still runs out of time, however slow it is', async () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const request = {
    upload: {} as { onprogress(event: object): void },
    timeout: 0,
    open: () => {},
    setRequestHeader: () => {},
    send: () => {},
  }
  vi.stubGlobal(
    'XMLHttpRequest',
    vi.fn(function make() {
      return request
    }),
  )
  const told: number[] = []
  void imUploadTransport({
    auth: { base: '', token: '' },
    path: '/',
    body: {},
    timeoutMs: 120_000,
    onUpload: (loaded) => told.push(loaded),
  })
  expect(request.timeout).toBe(120_000)
  now.mockReturnValue(101_000)
  request.upload.onprogress({ lengthComputable: true, loaded: 7, total: 9 })
  expect([request.timeout, told]).toEqual([220_000, [7]])
})
