/*
 * Sends photos, files, recordings and project folders to a running sandbox and checks what comes
 * back. The tests share one sandbox and one phone, both made in beforeAll, and use different ids
 * so as not to meet. At the end the sandbox must have noted no faults during the whole run.
 */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'

let sandbox: Sandbox
let phone: Awaited<ReturnType<typeof TestPhone.connect>>

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 100 })
  phone = await TestPhone.connect(sandbox)
})

afterAll(() => {
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

test('an interrupted photo goes on where it stopped and can be read back', async () => {
  const scope = { sessionId: 'workspace-main', world: 'workspace' }
  // Larger than one chunk of 1 << 20 = 1,048,576 bytes, so two are needed: a full one and a last
  // one of 451,424 bytes, where subarray stops at the end of the buffer.
  const bytes = Buffer.alloc(1_500_000, 'photo')
  const item = {
    clientId: 'p',
    size: bytes.length,
    mediaType: 'image/png',
    sha256: digest(bytes),
    name: 'a.png',
  }
  const begin = { ...scope, requestId: 'r', items: [item] }
  const { uploadId } = (await phone.command('image.upload.begin', begin)).result
  const send = (offset: number) => {
    const dataBase64 = bytes.subarray(offset, offset + (1 << 20)).toString('base64')
    return phone.command('image.upload.chunk', { ...scope, uploadId, clientId: 'p', offset, dataBase64 })
  }
  await send(0)
  // Repeating the same begin, with the same requestId, finds the upload again: the uploadId stays,
  // and received tells the offset at which to go on.
  const resumed = await phone.command('image.upload.begin', begin)
  expect(resumed.result).toMatchObject({ uploadId, status: 'uploading', items: [{ received: 1 << 20 }] })
  // Finishing is refused while bytes are missing, and the refusal must leave the upload alive,
  // since the next chunk continues it.
  await expect(phone.command('image.upload.finish', { ...scope, uploadId })).rejects.toThrow(
    'upload not finishable',
  )
  await send(1 << 20)
  const { items } = (await phone.command('image.upload.finish', { ...scope, uploadId })).result as {
    items: { ref: object }[]
  }
  const { ref } = items[0]!
  // toEqual treats an undefined property as absent, so this takes over the fields of item but
  // demands that the ref carries no clientId.
  expect(ref).toEqual({ kind: 'image-ref', version: 1, id: `${uploadId}-0`, ...item, clientId: undefined })
  // Asks for 10 bytes where only 3 are left: the answer is cut to those 3, while total still gives
  // the full size.
  const slice = { ...scope, ref, offset: bytes.length - 3, length: 10 }
  const read = await phone.command('image.readChunk', slice)
  expect(read.result).toEqual({ total: bytes.length, dataBase64: bytes.subarray(-3).toString('base64') })
})

test('a file may arrive in any order', async () => {
  const piece = (text: string, offset: number, done: boolean) => ({
    dir: '/Users/demo/Documents',
    name: 'long.txt',
    transferId: 't',
    offset,
    dataBase64: Buffer.from(text).toString('base64'),
    done,
  })
  // The tail comes first, at offset 6, the length of 'hello '. Its done flag alone doesn't
  // complete the file; the piece that fills the gap does, and brings the path.
  expect((await phone.command('fs.writeChunk', piece('world', 6, true))).result).toEqual({ done: false })
  const { path } = (await phone.command('fs.writeChunk', piece('hello ', 0, false))).result as {
    path: string
  }
  const read = await phone.command('fs.read', { path })
  expect(read.result).toEqual({
    mediaType: 'text/plain',
    dataBase64: Buffer.from('hello world').toString('base64'),
  })
})

test('the folders of a project are saved once, and never over a newer version', async () => {
  const sessionId = 'session-1'
  const folders = [{ id: 'root', path: '/Users/demo/projects/website' }]
  const first = { sessionId, requestId: 'a', expectedRevision: 0, folders, create: { cwd: folders[0]!.path } }
  expect((await phone.command('sessions.project.get', { sessionId })).result).toBeNull()
  expect((await phone.command('sessions.project.receipt', { sessionId, requestId: 'a' })).result).toBeNull()
  const saved = await phone.command('sessions.project.save', first)
  expect(saved.result).toMatchObject({
    saved: true,
    workspace: { revision: 1 },
    availability: [{ available: true }],
  })
  // A repeated requestId gets the first answer again, although expectedRevision 0 is by now behind
  // revision 1.
  expect((await phone.command('sessions.project.save', first)).result).toEqual(saved.result)
  // Under a new requestId the same body is a new save, and expecting revision 0 where 1 is stored
  // is a conflict.
  const stale = phone.command('sessions.project.save', { ...first, requestId: 'b' })
  await expect(stale).rejects.toThrow('PROJECT_WORKSPACE_CONFLICT')
})

test('a recording is kept whole and put into words', async () => {
  const bytes = Buffer.from('a voice')
  const about = {
    size: bytes.length,
    sha256: digest(bytes),
    mediaType: 'audio/webm',
    durationMs: 4000,
    waveform: [1],
  }
  const { uploadId } = (await phone.command('audio.upload.begin', about)).result
  await phone.command('audio.upload.chunk', { uploadId, offset: 0, dataBase64: bytes.toString('base64') })
  const audio = (await phone.command('audio.upload.finish', { uploadId, sha256: digest(bytes) })).result
  const heard = await phone.command('audio.transcribe', { audio, requestId: 'x' })
  // The 4 seconds in the text match durationMs: 4000.
  expect(heard.result).toMatchObject({
    transcription: { status: 'completed', text: '这是一段 4 秒的录音。' },
  })
})
