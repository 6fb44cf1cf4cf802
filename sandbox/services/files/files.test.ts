/*
 * Runs the chunked upload and the download of relay files against a live sandbox, through a phone
 * that is signed in and through plain fetch calls that are not. The tests share one sandbox and
 * one phone, so a switch that one of them turns must be turned back. Besides the answers they look
 * at the sandbox's list of faults, which stays empty for refusals a phone has to cope with and
 * grows with malformed calls.
 */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

const chunkBytes = 4 << 20
/**
 * Five bytes more than a chunk, so that there are two chunks and the second is short.
 */
const bytes = Buffer.alloc(chunkBytes + 5, 'relay')

let sandbox: Sandbox
let phone: Awaited<ReturnType<typeof TestPhone.connect>>

beforeAll(async () => {
  sandbox = await startSandbox()
  phone = await TestPhone.connect(sandbox)
})

afterAll(() => sandbox.close())

const begin = async () =>
  (await phone.ask('POST', '/app/im/upload/init', { name: 'a.mp4', size: bytes.length, mime: '' })).body
    .uploadId as string

const send = (uploadId: string, seq: number) =>
  phone.ask('POST', '/app/im/upload/chunk', {
    uploadId,
    seq,
    bytes: bytes.subarray(seq * chunkBytes, (seq + 1) * chunkBytes).toString('base64'),
  })

test('a file comes in chunks, whatever is sent twice or too early, and is read back in parts', async () => {
  const uploadId = await begin()
  // The chunk has its right length of 5 bytes, so only the order can be at fault.
  expect(await send(uploadId, 1)).toMatchObject({ status: 409, body: { nextSeq: 0 } })
  expect((await send(uploadId, 0)).body).toEqual({ nextSeq: 1 })
  // Sending it again adds nothing: the next number stays 1.
  expect((await send(uploadId, 0)).body).toEqual({ nextSeq: 1 })
  expect((await send(uploadId, 1)).body).toEqual({ nextSeq: 2 })
  const { body: file } = await phone.ask('POST', '/app/im/upload/complete', { uploadId })
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  expect(file).toEqual({ id: expect.any(String), name: 'a.mp4', size: bytes.length, sha256 })
  expect((await phone.ask('POST', '/app/im/upload/complete', { uploadId })).body).toEqual(file)

  const whole = await phone.ask('GET', `/app/im/file/${file.id}`)
  expect(Buffer.from(await whole.body.arrayBuffer()).equals(bytes)).toBe(true)
  const { url } = (await phone.ask('GET', `/app/im/file/${file.id}/url`)).body
  // No token goes along here; the ticket in the address opens the file. The last 5 of 4194309
  // bytes are 4194304 to 4194308.
  const part = await fetch(sandbox.url + url, { headers: { range: 'bytes=-5' } })
  expect(part.headers.get('content-range')).toBe(`bytes ${chunkBytes}-${chunkBytes + 4}/${bytes.length}`)
  expect(await part.text()).toBe(bytes.subarray(-5).toString())
  expect((await fetch(`${sandbox.url}/app/im/file/${file.id}`)).status).toBe(401)

  sandbox.control({ action: 'expire-file', id: file.id })
  expect(await phone.ask('GET', `/app/im/file/${file.id}`)).toMatchObject({ status: 410 })
  expect(sandbox.faults()).toEqual([])
})

test('a relay may know no chunks, or forget them half-way', async () => {
  const uploadId = await begin()
  sandbox.control({ action: 'forget-uploads', account: phone.account })
  expect(await send(uploadId, 0)).toMatchObject({ status: 404 })
  sandbox.control({ action: 'chunks', on: false })
  const init = { name: 'a.mp4', size: 1, mime: '' }
  expect(await phone.ask('POST', '/app/im/upload/init', init)).toMatchObject({ status: 404 })
  // The next test needs chunks again in the same sandbox.
  sandbox.control({ action: 'chunks', on: true })
  expect(sandbox.faults()).toEqual([])
})

test('a chunk of a wrong length, and an end before the last one, are faults', async () => {
  const uploadId = await begin()
  // Valid base64 for 3 bytes, so it passes the reader and fails on the length, where 4194304 are
  // due.
  const short = { uploadId, seq: 0, bytes: 'AAAA' }
  expect(await phone.ask('POST', '/app/im/upload/chunk', short)).toMatchObject({ status: 400 })
  expect(await phone.ask('POST', '/app/im/upload/complete', { uploadId })).toMatchObject({ status: 400 })
  expect(sandbox.faults(phone.account)).toHaveLength(2)
})
