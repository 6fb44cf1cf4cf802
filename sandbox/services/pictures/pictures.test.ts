/*
 * Sends a minimal HEIC header and then a plain text to the transcode route, and expects a PNG only
 * for the first.
 */
import { expect, test } from 'vitest'
import { startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

test('a picture in the wrapping of phones becomes one that everybody can read', async () => {
  const sandbox = await startSandbox()
  const phone = await TestPhone.connect(sandbox)
  const convert = (bytes: string, mediaType = 'image/heic') =>
    phone.ask('POST', '/app/image/transcode', { mediaType, dataBase64: btoa(bytes) })
  const { body } = await convert('\0\0\0\x18ftypheic')
  expect(Buffer.from(body.dataBase64, 'base64').toString('latin1', 1, 4)).toBe('PNG')
  // From byte 4 on this text reads 'xt' and not 'ftyp', so it is declined although its media type
  // still says HEIC.
  expect((await convert('a text')).status).toBe(422)
  expect(sandbox.faults()).toEqual([])
  phone.close()
  await sandbox.close()
})
