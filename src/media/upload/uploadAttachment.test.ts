/*
 * Runs whole uploads against a scripted relay, and the copying of picked files beside them.
 * `upload` forces the route for relays without parts, feeds one scripted answer to each request
 * and drives fake time until the result is there. The tests then check how often it was asked,
 * which failures are final, and which texts and progress reach the caller. The last table checks
 * which picked pictures `copyToKeep` copies at all.
 */
import { expect, test, vi } from 'vitest'
import type { UploadReply, UploadRequest } from '#files/relay/imUploadTransport.ts'
import { imUploadSupport } from '#files/relay/uploadImFile.ts'
import type { PickedMedia } from '../picker/handles/PickedMedia.ts'
import { copyToKeep } from './copyToKeep.ts'
import { type UploadedAttachment, uploadAttachment } from './uploadAttachment.ts'

const auth = { base: 'https://relay.example.org', token: 'token' }
const page = new File(['page'], 'a.pdf', { type: 'application/pdf' })

/** Uploads a file to a relay that takes no parts and answers as a test says. */
async function upload(attachment: File, ...answers: (Error | UploadReply)[]) {
  // The pauses between attempts, 700 and 1400 ms, would otherwise be waited out for real.
  vi.useFakeTimers()
  imUploadSupport.clear()
  const asked: UploadRequest[] = []
  const transport = async (request: UploadRequest) => {
    // This answer turns the upload to `uploadWholeFile`. It is given before `asked` is filled, so
    // `asked` counts whole-file requests only.
    if (request.path.endsWith('/init')) return { status: 404, body: {} }
    asked.push(request)
    const answer = answers.shift()!
    if (answer instanceof Error) throw answer
    return answer
  }
  const running = uploadAttachment({
    attachment,
    body: { fileId: 'local:1', name: attachment.name, size: 0, batch: { id: 'batch', i: 0, n: 2 } },
    key: '1',
    auth: () => auth,
    signal: new AbortController().signal,
    onProgress: () => {},
    onRead: () => {},
    transport,
  })
  let result: UploadedAttachment | undefined
  void running.then((value) => {
    result = value
  })
  // Time moves in steps because each pause is set only after the answer before it has been
  // handled; the async variant lets promises settle in between.
  while (!result) await vi.advanceTimersByTimeAsync(200)
  vi.useRealTimers()
  return { asked, result }
}

test('a relay that takes no parts gets the file as a whole, again after a failure', async () => {
  const { asked, result } = await upload(
    page,
    new Error('网络错误'),
    { status: 503, body: {} },
    { status: 200, body: { id: 'f-1' } },
  )
  expect(asked).toHaveLength(3)
  // The file has 4 bytes, which add round(4 / 200) = 0 to the base of 120,000 ms.
  expect(asked[2]).toMatchObject({
    path: '/app/im/upload?name=a.pdf',
    contentType: 'application/octet-stream',
    timeoutMs: 120_000,
  })
  // The local id and the size of 0 give way to the relay's id and the real size; `batch` passes
  // through untouched.
  const body = { fileId: 'f-1', name: 'a.pdf', size: 4, batch: { id: 'batch', i: 0, n: 2 } }
  expect(result).toEqual({ ok: true, body })
})

// Three answers make one attempt and two repeats. A refusal ends after the first, and lacks
// `unanswered` because the relay did decide.
test.each<[string, (Error | UploadReply)[], object]>([
  ['a refusal is final', [{ status: 413, body: { error: '文件太大' } }], { error: '文件太大' }],
  [
    'three failures are enough',
    Array(3).fill({ status: 500, body: {} }),
    { error: '上传失败 (HTTP 500)', unanswered: true },
  ],
  [
    'a dead network is named',
    Array(3).fill(new Error('超时')),
    { error: '上传失败: 超时', unanswered: true },
  ],
])('%s', async (_, answers, failure) => {
  expect((await upload(page, ...answers)).result).toEqual({ ok: false, ...failure })
})

test('a picture that the phone is still writing isn’t sent in half', async () => {
  // A JPEG that begins and starts its scan (ff da) but lacks the end marker ff d9.
  const half = new File([new Uint8Array([0xff, 0xd8, 0xff, 0xda, 0, 2, 1])], 'a.jpg')
  const error = '图片只写了一半(相册还在写入),稍后点击重发'
  expect((await upload(half)).result).toEqual({ ok: false, error, notice: `a.jpg: ${error}` })
})

test('it is told what the phone does before a video leaves it', async () => {
  const video = {
    kind: 'video',
    name: '海.mp4',
    mime: 'video/mp4',
    readFile: async () => ({ ok: false, reason: 'cancelled' }),
    chunkSource: async () => ({ ok: false, reason: 'cancelled' }),
    onProgress(listener) {
      // Reports at once on being followed, before anything is read; 0.4 becomes 40 percent.
      // Reading is then cancelled, so no "up" call may follow.
      listener({ phase: 'cloud', fraction: 0.4 })
      return () => {}
    },
  } as Partial<PickedMedia> as PickedMedia
  const onProgress = vi.fn()
  await uploadAttachment({
    attachment: video,
    body: { fileId: 'local:1', name: video.name, size: 0 },
    key: '1',
    auth: () => auth,
    signal: new AbortController().signal,
    onProgress,
    onRead: () => {},
  })
  expect(onProgress.mock.calls).toEqual([['prep', 40, 'cloud']])
})

const wholeJpeg = [0xff, 0xd8, 0xff, 0xda, 0, 2, 1, 0xff, 0xd9]
const mebibyte = 1024 ** 2

// The picked item carries no size, which counts as 0 and passes the first check. The 65 MiB show
// only once the source is open, and exceed the limit of 64 there.
test.each<[string, number, number[] | undefined, number | undefined]>([
  ['a whole picture is copied', 9, wholeJpeg, 9],
  ['half of one isn’t', 7, wholeJpeg.slice(0, 7), undefined],
  ['nor what can’t be read', 9, undefined, undefined],
  ['nor what turns out to be too large', 65 * mebibyte, wholeJpeg, undefined],
])('until it is sent, %s', async (_, size, bytes, copied) => {
  const slice = async () => {
    if (!bytes) throw new Error('HTTP 404')
    return new Uint8Array(bytes)
  }
  const source = { name: 'a.jpg', type: 'image/jpeg', size, slice }
  const picked = { name: 'a.jpg', chunkSource: async () => ({ ok: true, source }) }
  expect((await copyToKeep(picked as Partial<PickedMedia> as PickedMedia))?.size).toBe(copied)
})
