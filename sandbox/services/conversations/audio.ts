/*
 * Takes voice recordings in chunks, stores them as files and answers transcription requests with a
 * sentence built from the duration. `begin` hands out an upload id, `chunk` appends to the buffer
 * kept under it, and `finish` checks the bytes and writes the file whose path goes back as
 * `source`. The later methods take an audio part with that `source` and don't look at the upload
 * any more.
 */
import { createHash, randomUUID } from 'node:crypto'
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { type Methods, Refusal, world } from '../../computer/method.ts'
import {
  count,
  listOf,
  number,
  object,
  oneOf,
  optional,
  params,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

interface Recording {
  size: number
  sha256: string
  mediaType: string
  durationMs: number
  waveform: number[]
  originalName?: string
}

const part = object({
  type: oneOf('audio'),
  mediaType: text,
  source: text,
  name: optional(text),
  durationMs: number,
  waveform: listOf(number),
  transcription: optional(record),
})

const uploadsOf = stateOf((_: Computer) => new Map<string, { about: Recording; received: Buffer }>())

export const audioMethods: Methods = {
  'audio.upload.begin': (call) => {
    const about = params(call, {
      size: count,
      sha256: text,
      mediaType: text,
      durationMs: number,
      waveform: listOf(number),
      originalName: optional(text),
      world,
    })
    const uploadId = randomUUID()
    // The buffer starts empty, so the first chunk must have offset 0.
    uploadsOf(call.computer).set(uploadId, { about, received: Buffer.alloc(0) })
    return { uploadId }
  },

  'audio.upload.chunk': (call) => {
    const { uploadId, offset, dataBase64 } = params(call, {
      uploadId: text,
      offset: count,
      dataBase64: text,
      world,
    })
    const upload = uploadOf(call.computer, uploadId)
    // Chunks must follow each other without gap or overlap: after 1000 bytes only offset 1000 is
    // accepted, and a chunk sent twice throws. The message names the offset to go on from.
    if (offset !== upload.received.length)
      throw new ShapeError(`params.offset must be ${upload.received.length}`)
    upload.received = Buffer.concat([upload.received, Buffer.from(dataBase64, 'base64')])
  },

  'audio.upload.finish': (call) => {
    const { uploadId, sha256 } = params(call, { uploadId: text, sha256: text, world })
    const { about, received } = uploadOf(call.computer, uploadId)
    // The hash is the one sent with this call, while the size is the one announced in `begin`;
    // both must fit before anything is written.
    if (createHash('sha256').update(received).digest('hex') !== sha256 || received.length !== about.size)
      throw new Refusal('语音内容不完整')
    const files = filesOf(call.computer)
    // The path depends on the upload id alone, so finishing the same upload again writes to the
    // same file.
    const source = files.inHome(`.pemberlo/voice/${uploadId}`)
    files.write(source, received)
    const { mediaType, durationMs, waveform, originalName } = about
    return {
      type: 'audio',
      mediaType,
      source,
      durationMs,
      waveform,
      ...(originalName && { name: originalName }),
    }
  },

  'audio.transcribe': async (call) => {
    const { audio } = params(call, { audio: part, requestId: text, world })
    await call.computer.clock.wait(900)
    // Rounds to whole seconds: 1499 ms becomes 1, and 400 ms becomes 0.
    const seconds = Math.round(audio.durationMs / 1000)
    return { ...audio, transcription: { status: 'completed', text: `这是一段 ${seconds} 秒的录音。` } }
  },

  'audio.discard': (call) => {
    filesOf(call.computer).delete(params(call, { audio: part, world }).audio.source)
  },
}

function uploadOf(computer: Computer, uploadId: string) {
  const upload = uploadsOf(computer).get(uploadId)
  if (!upload) throw new Refusal('没有这次语音上传')
  return upload
}
