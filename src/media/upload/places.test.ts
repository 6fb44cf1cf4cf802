/*
 * Sends one photo with location data through each upload path and compares what a fake relay
 * received with the original. What goes to people must lose its place, while the own assistant
 * gets the file byte for byte. `relay` plays both a current and an old relay and gathers the bytes
 * whichever route they take, so one pair of expectations fits all rows. The last test covers a
 * read that fails while the place is being looked for.
 */
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { UploadRequest } from '#files/relay/imUploadTransport.ts'
import { imUploadSupport, uploadImFile } from '#files/relay/uploadImFile.ts'
import { uploadImFileRef } from '#files/relay/uploadImFileRef.ts'
import { uploadWholeFile } from './uploadWholeFile.ts'

const photo = readFileSync('src/files/place/samples/sunset.jpg')
const file = new File([photo], '日落.jpg')
const auth = { base: 'https://relay.example.org', token: 'token' }

/** A relay, old ones of which take no parts, and what it got of the photo. */
function relay(takesParts: boolean) {
  // This state belongs to the module and outlives a test; all relays here share one address, so
  // what was learnt of one must not reach the next.
  imUploadSupport.clear()
  let got = Buffer.alloc(0)
  const transport = async ({ body, path }: UploadRequest) => {
    if (path.endsWith('/init') && !takesParts) return { status: 404, body: {} }
    // A part replaces what came before it instead of being appended, so the length check below
    // holds only while the photo fits into one part.
    if (path.endsWith('/chunk')) got = Buffer.from(JSON.parse(await (body as Blob).text()).bytes, 'base64')
    if (path.includes('?name=')) got = Buffer.from(await (body as Blob).arrayBuffer())
    return { status: 200, body: { id: 'f-1', uploadId: 'u-1' } }
  }
  const fetchImpl = async (_: unknown, { body }: RequestInit = {}) => {
    got = Buffer.from(await (body as Blob).arrayBuffer())
    return Response.json({ id: 'f-1' })
  }
  // `got` is a function because the variable is reassigned: a plain property would stay the empty
  // buffer.
  return { got: () => got, transport, fetchImpl }
}

type Way = (to: Pick<ReturnType<typeof relay>, 'fetchImpl' | 'transport'>) => Promise<unknown>

const ref = { auth, file }
test.each<[string, boolean, Way, boolean]>([
  ['people', true, (to) => uploadImFile({ auth, file, name: file.name, ...to }), false],
  [
    'people, as a whole',
    true,
    (to) => uploadWholeFile({ auth: () => auth, file, name: 'a', timeoutMs: 1, ...to }),
    false,
  ],
  ['people, from an assistant', true, (to) => uploadImFileRef({ ...ref, ...to }), false],
  ['people, from an assistant by an old relay', false, (to) => uploadImFileRef({ ...ref, ...to }), false],
  ['the own assistant', true, (to) => uploadImFileRef({ ...ref, ...to, keepsPlace: true }), true],
  [
    'the own assistant by an old relay',
    false,
    (to) => uploadImFileRef({ ...ref, ...to, keepsPlace: true }),
    true,
  ],
])('what a photo for %s says of its place', async (_, takesParts, send, isTold) => {
  const { got, ...to } = relay(takesParts)
  await send(to)
  // The length is the same with and without the place, so the data is overwritten and not cut out.
  expect(got()).toHaveLength(photo.length)
  expect([got().equals(photo), got().includes('GPSLatitude')]).toEqual([isTold, isTold])
})

test('a photo whose reading was interrupted doesn’t leave with its place', async () => {
  const { got, ...to } = relay(true)
  const slice = vi.fn(async (from: number, until: number) => new Uint8Array(photo.subarray(from, until)))
  const source = { name: file.name, type: file.type, size: file.size, slice }
  const send = () => uploadImFile({ auth, file: source, name: file.name, ...to })
  // Only the first read fails. That attempt must send nothing, and the second one must look for
  // the place again instead of letting the photo through as it is.
  slice.mockRejectedValueOnce(new Error('range 0-11: HTTP 500'))
  expect([await send(), got().length]).toEqual([{ ok: false, error: '读取文件失败' }, 0])
  expect(await send()).toMatchObject({ ok: true })
  expect(got().includes('GPSLatitude')).toBe(false)
})
