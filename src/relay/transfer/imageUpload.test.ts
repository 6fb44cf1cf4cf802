/*
 * Runs `uploadOriginalImages` against a host kept in memory and checks the order of the steps, the
 * progress reports and the wording of failures. `command` plays the host: it logs its calls in
 * `calls`, keeps the announced images in `items` and passes its replies, except the one to
 * `system.info`, through `overrule`, where a test can change them or throw. These variables belong
 * to the whole module and are reset before each test, so a second upload within one test meets the
 * items left by the first.
 */
import { beforeEach, expect, test } from 'vitest'
import { HostReplyError } from '../errors.ts'
import {
  type ImageToUpload,
  type ImageUploadOptions,
  type ImageUploadProgress,
  uploadOriginalImages,
} from './imageUpload.ts'

type Params = Record<string, unknown>
interface Item {
  clientId: string
  size: number
  received: number
}

const mib = 1024 * 1024
const uploadId = 'f'.repeat(64)
const target = { sessionId: 's', world: 'code' } as const

let calls: [method: string, params: Params][]
let items: Item[]
let current: boolean
/** Stands in for a reply of the host, or fails in its place. */
let overrule: (method: string, params: Params, reply: Params) => unknown

beforeEach(() => {
  calls = []
  items = []
  current = true
  overrule = (_method, _params, reply) => reply
})

/**
 * The reply is built from `items` as they stand at the moment of the call. A `ref` repeats what
 * was announced for the item and carries its index in the id; it is there only when the upload is
 * complete.
 */
const status = (complete = false): Params => ({
  uploadId,
  status: complete ? 'complete' : 'uploading',
  expiresAt: 1,
  items: items.map((item, index) => {
    const { received, ...file } = item
    const { clientId, ...about } = file
    const ref = { kind: 'image-ref', version: 1, id: `${uploadId}-${index}`, ...about }
    return { clientId, received, ...(complete && { ref }) }
  }),
})

/** A computer that keeps what it is sent. */
async function command(method: string, params: object) {
  const given = params as Params
  calls.push([method, given])
  if (method === 'system.info') return { imageAttachmentsVersion: 1 }
  // A begin that finds items already there leaves them alone, `received` included. That is how a
  // second try learns from the reply what the host holds.
  if (method === 'image.upload.begin' && !items.length) {
    items = (given.items as Item[]).map((item) => ({ ...item, received: 0 }))
  }
  if (method === 'image.upload.chunk') {
    const bytes = Buffer.from(String(given.dataBase64), 'base64')
    const item = items.find(({ clientId }) => clientId === given.clientId)
    // This is the end of the chunk, not a running sum, so the same chunk sent twice wouldn't count
    // twice.
    if (item) item.received = Number(given.offset) + bytes.length
  }
  // The bytes are counted before `overrule` runs. One that throws here therefore plays a chunk
  // that did arrive and whose answer was lost.
  return overrule(method, given, status(method === 'image.upload.finish'))
}

const image = (clientId: string, size: number, more: Partial<ImageToUpload> = {}): ImageToUpload => ({
  blob: new Blob([new Uint8Array(size).fill(5)]),
  mediaType: 'image/png',
  clientId,
  ...more,
})

const upload = (images: readonly ImageToUpload[], options: Partial<ImageUploadOptions> = {}) =>
  uploadOriginalImages({ command, isCurrent: () => current }, target, images, {
    requestId: 'request',
    ...options,
  })

const chunks = () =>
  calls.flatMap(([method, { clientId, offset }]) =>
    method === 'image.upload.chunk' ? [[clientId, offset]] : [],
  )

test('photos go up piece by piece and come back as references', async () => {
  const progress: ImageUploadProgress[] = []
  const refs = await upload([image('a', 2.5 * mib), image('b', 3, { name: 'b.png' })], {
    onProgress: (step) => progress.push(step),
  })
  // 2.5 MiB go in three pieces, from 0, 1 and 2 MiB, the last of them half as long; `b` starts
  // after that.
  expect(chunks()).toEqual([
    ['a', 0],
    ['a', mib],
    ['a', 2 * mib],
    ['b', 0],
  ])
  expect(refs.map(({ id, size, name }) => [id, size, name])).toEqual([
    [`${uploadId}-0`, 2.5 * mib, undefined],
    [`${uploadId}-1`, 3, 'b.png'],
  ])
  expect(calls.every(([, params]) => params.sessionId === 's' && params.world === 'code')).toBe(true)
  // One report follows each confirmed chunk: `a` counts as completed with its third, `b` with its
  // only one.
  expect(progress.map(({ phase, completed }) => [phase, completed])).toEqual([
    ['preparing', 0],
    ['uploading', 0],
    ['uploading', 0],
    ['uploading', 1],
    ['uploading', 2],
    ['uploaded', 2],
  ])
})

test('a second try goes on where the first one stopped', async () => {
  let failures = 1
  overrule = (method, { offset }, reply) => {
    // By now the host has counted the second MiB too, so after the failed try it holds both, and
    // the second try has just the finish left to send.
    if (method === 'image.upload.chunk' && offset === mib && failures-- > 0)
      throw new HostReplyError('busy disk')
    return reply
  }
  const images = [image('a', 2 * mib)]
  await expect(upload(images)).rejects.toThrow('电脑没有接收这张图片（busy disk）；草稿已保留')
  calls = []
  await upload(images)
  expect(chunks()).toEqual([])
})

test('when an answer is lost the computer is asked how far it is', async () => {
  overrule = (method, _params, reply) => {
    if (method === 'image.upload.chunk') throw new Error('timeout')
    return reply
  }
  await expect(upload([image('a', mib + 1)])).resolves.toHaveLength(1)
  // 1 MiB and 1 byte make two chunks. Each loses its answer and leads to one question, whose reply
  // shows the bytes as received, so neither is sent again.
  expect(calls.filter(([method]) => method === 'image.upload.status')).toHaveLength(2)
})

test.each<[string, typeof overrule, string]>([
  [
    'nobody answers',
    () => {
      // Both the begin and the status question after it fail like this, which makes the upload
      // unconfirmed. The quoted path must come out masked.
      throw new Error("timeout at '/Users/x/a.png'")
    },
    "网络不稳定，电脑没有确认收到图片（timeout at '…'），请重新发送；草稿已保留",
  ],
  [
    'a chunk was not written whole',
    (_m, _p, reply) => ({ ...reply, items: [{ clientId: 'a', received: 0 }] }),
    '图片上传未确认完成，草稿已保留：分块是否写入无法确认',
  ],
  [
    'the upload became another one',
    (method, _p, reply) => (method === 'image.upload.chunk' ? { ...reply, uploadId: 'e'.repeat(64) } : reply),
    '图片上传未确认完成，草稿已保留：无效上传状态',
  ],
  [
    'progress goes backwards',
    (method, _p, reply) =>
      method === 'image.upload.finish' ? { ...reply, items: [{ clientId: 'a', received: 1 }] } : reply,
    '图片上传未确认完成，草稿已保留：无效上传进度',
  ],
  [
    'the reference is that of another image',
    (method, _p, reply) => {
      // The upload has a single image, at index 0, so an id that ends in 1 can't belong to it.
      const [row] = reply.items as { ref?: Params }[]
      return method === 'image.upload.finish'
        ? { ...reply, items: [{ ...row, ref: { ...row?.ref, id: `${uploadId}-1` } }] }
        : reply
    },
    '图片上传未确认完成，草稿已保留：原图引用与上传内容不一致',
  ],
  [
    'the upload expired',
    (_m, _p, reply) => ({ ...reply, status: 'expired' }),
    '这次图片上传在电脑上已经失效（中断太久），请重新发送；草稿已保留',
  ],
  [
    'the computer is full',
    () => {
      // A refusal by the host is an answer, so no status question follows, and its words pick a
      // text of their own.
      throw new HostReplyError('owner quota exceeded')
    },
    '电脑上为这个账号保存的原图已经满了，新的原图传不上去；草稿已保留',
  ],
])('%s', async (_, reply, text) => {
  overrule = reply
  // An Error object asks for the whole message; a plain string would be content with a part of it.
  await expect(upload([image('a', 3)])).rejects.toThrow(new Error(text))
})

test('cancelling tells the computer; a changed account does not', async () => {
  const cancel = new AbortController()
  overrule = (method, _params, reply) => {
    // The chunk still gets its normal reply; the check after that reply is what notices the
    // cancel.
    if (method === 'image.upload.chunk') cancel.abort()
    return reply
  }
  await expect(upload([image('a', 3)], { signal: cancel.signal })).rejects.toThrow(
    '图片上传已取消，草稿已保留',
  )
  // The upload doesn't wait for the abort, but `command` logs it as soon as it is called, so it is
  // in `calls` before the rejection arrives.
  expect(calls.at(-1)).toEqual(['image.upload.abort', { ...target, uploadId }])

  overrule = (_method, _params, reply) => {
    current = false
    return reply
  }
  await expect(upload([image('a', 3)])).rejects.toThrow('账号或宿主身份已变化，草稿已保留')
  // The identity changes during the begin, the first step to reach `overrule`. Nothing may follow
  // it, not even an abort, as that would go out under the new identity.
  expect(calls.at(-1)?.[0]).toBe('image.upload.begin')
})

/**
 * The checks read nothing but `size`, so a bare object will do and no 32 MiB need to be filled.
 */
const tooBig = { size: 32 * mib + 1 } as Blob
// Five images of 32 MiB each just pass the limit for one image, but make 160 MiB together; four
// would come to exactly 128 and pass.
test.each<[string, ImageToUpload[], string]>([
  ['nothing', [], '每次请选择 1–99 张图片'],
  ['a hundred images', Array.from({ length: 100 }, (_, at) => image(`${at}`, 1)), '每次请选择 1–99 张图片'],
  ['an empty image', [image('a', 0)], '单张原图须在 1 字节至 32 MiB 以内'],
  ['a huge image', [image('a', 1, { blob: tooBig })], '单张原图须在 1 字节至 32 MiB 以内'],
  [
    'too much at once',
    Array.from({ length: 5 }, (_, at) => image(`${at}`, 1, { blob: { size: 32 * mib } as Blob })),
    '本次原图总大小不得超过 128 MiB',
  ],
  ['another format', [image('a', 1, { mediaType: 'image/heic' })], '不支持该原图格式'],
  ['the same image twice', [image('a', 1), image('a', 1)], '无效或重复的图片标识/文件名'],
])('%s is refused before anything is sent', async (_, images, text) => {
  await expect(upload(images)).rejects.toThrow(text)
  expect(calls).toEqual([])
})

test('an older computer takes no photos', async () => {
  // The reply to `system.info` lacks the version field, which counts as no support.
  const old = { command: async () => ({}), isCurrent: () => true }
  await expect(uploadOriginalImages(old, target, [image('a', 1)], { requestId: 'r' })).rejects.toThrow(
    '宿主不支持原图附件，请先升级宿主；草稿已保留',
  )
})
