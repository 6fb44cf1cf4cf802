/*
 * Brings a recording to a host by a begin, chunks in order and a finish, and has a recording there
 * transcribed or discarded. Failures of the upload steps and of the transcribe command become a
 * `VoiceTransferError` that names the stage and passes the cause along; those of a discard reach
 * the caller unchanged.
 */
import { isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { errorMessage, VoiceTransferError } from '../errors.ts'
import type { HostMethodLink } from '../link.ts'

const chunkBytes = 1024 * 1024
const chunkTimeoutMs = 60_000
const transcribeTimeoutMs = 120_000

interface VoiceMeta {
  mediaType: string
  durationMs: number
  waveform: unknown
  name?: string
}

/** Brings a recording to the host and gives the record under which it keeps it. */
export async function uploadVoice(link: HostMethodLink, blob: Blob, meta: VoiceMeta, host = link.host) {
  const bytes = new Uint8Array(await blob.arrayBuffer())
  const sha256 = await sha256Hex(bytes.buffer)
  const { name, mediaType, durationMs, waveform } = meta
  const about = { size: bytes.length, sha256, mediaType, durationMs, waveform, originalName: name }
  try {
    const begun = await link.command('audio.upload.begin', about, undefined, host)
    const uploadId = isRecord(begun) && begun.uploadId
    // `uploadId` is `false` when the reply is no record, so this covers that case as well as a
    // missing or empty id.
    if (!uploadId) throw new Error('电脑未返回语音上传编号')
    for (let offset = 0; offset < bytes.length; offset += chunkBytes) {
      // `subarray` stops at the end of the bytes: 2.5 MiB give pieces of 1, 1 and 0.5 MiB.
      const dataBase64 = bytesToBase64(bytes.subarray(offset, offset + chunkBytes))
      await link.command('audio.upload.chunk', { uploadId, offset, dataBase64 }, chunkTimeoutMs, host)
    }
    return await link.command('audio.upload.finish', { uploadId, sha256 }, chunkTimeoutMs, host)
  } catch (error) {
    throw new VoiceTransferError('upload', errorMessage(error), error)
  }
}

export async function transcribeVoice(
  link: HostMethodLink,
  audio: unknown,
  requestId: string,
  host?: string,
) {
  // Stands outside the `try`, so a failure at the gate isn't reported as a failed transcription.
  await link.aiGate('transcribe')
  try {
    return await link.command('audio.transcribe', { audio, requestId }, transcribeTimeoutMs, host)
  } catch (error) {
    throw new VoiceTransferError('transcription', errorMessage(error), error)
  }
}

export const discardVoice = (link: HostMethodLink, audio: unknown, host?: string) =>
  link.command('audio.discard', { audio }, undefined, host)
