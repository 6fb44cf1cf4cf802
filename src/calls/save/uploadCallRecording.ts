import { wavHeader, wavHeaderBytes } from '#media/audio/wav.ts'
import { isRecord } from '#shared/records.ts'
import { recordingSampleRate, spoolSegmentBytes } from '../audio/spoolWriter.ts'
import type { CallSaveEffects, CallSaveEntry } from './CallSaveEntry.ts'
import { CallSaveRecheckError, CallSaveTerminalError, isNotSent, saveErrorText } from './callSaveErrors.ts'
import { wavBytes } from './callSaveState.ts'
import { findLandedRecording, isMissingFile, partPathOf, sizeOnHost } from './recordingOnHost.ts'
import { saveReason } from './saveReasons.ts'

const mostRestarts = 2

interface UploadOptions {
  aborted?(): boolean
}

/**
 * Sends the recording to the computer as one WAV file and goes on where an earlier try broke off. One piece follows the
 * other, so that the size of what the computer holds tells what it holds.
 */
export async function uploadCallRecording(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  { aborted = () => false }: UploadOptions = {},
) {
  if (entry.landedPath) return
  if (!entry.hostDir) throw new Error(saveReason('还没拿到录音目录'))
  const start = await firstMissingSegment(entry, effects)
  if (start === undefined) return
  entry.ackedBytes = start ? endOfSegment(entry, start - 1) : 0
  effects.persist()
  const segments = segmentCount(entry)
  for (let index = start; index < segments; index++) {
    const chunk = await readChunk(entry, effects, index)
    if (aborted()) throw new Error(saveReason('已中止'))
    const isLast = index === segments - 1
    const reply = await (isLast
      ? sendLastChunk(entry, effects, index, chunk)
      : effects.writeChunk(chunkHeader(entry, index, false), chunk))
    noteProgress(entry, endOfSegment(entry, index))
    if (isLast) takeLanded(entry, reply)
    effects.persist()
  }
  if (!entry.landedPath) throw new Error(saveReason('上传未完成'))
}

const segmentCount = ({ pcmBytes, segments }: CallSaveEntry) =>
  Math.max(segments, Math.ceil(pcmBytes / spoolSegmentBytes))

const endOfSegment = (entry: CallSaveEntry, index: number) =>
  Math.min(wavBytes(entry), wavHeaderBytes + (index + 1) * spoolSegmentBytes)

/** Where to go on, by what the computer holds; nothing when the whole file lies there already. */
async function firstMissingSegment(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
): Promise<number | undefined> {
  const size = await partSize(entry, effects)
  if (size === undefined) {
    entry.untrustedPartSize = undefined
    return entry.finalChunkSent ? landedOrAgain(entry, effects) : 0
  }
  entry.missingPartSeen = undefined
  if (size === 0) return 0
  const pcm = size - wavHeaderBytes
  const isWhole = pcm >= 0 && pcm % spoolSegmentBytes === 0 && size < wavBytes(entry)
  const isUnchanged = entry.untrustedPartSize === size
  // Sent once more while the computer still writes it, the last piece would make a second file with nothing before it.
  if (isWhole && (isUnchanged || !entry.finalChunkSent)) {
    entry.untrustedPartSize = undefined
    return pcm / spoolSegmentBytes
  }
  if (!isUnchanged) {
    entry.untrustedPartSize = size
    effects.persist()
    throw new CallSaveRecheckError(saveReason('电脑还在写录音文件，稍后再核对'))
  }
  return stuckAt(entry, size)
}

/** The size of the unfinished file on the computer; nothing when there is none. */
async function partSize(entry: CallSaveEntry, effects: CallSaveEffects): Promise<number | undefined> {
  try {
    return await sizeOnHost(effects, partPathOf(entry))
  } catch (error) {
    if (!isMissingFile(error) && (entry.ackedBytes > 0 || entry.finalChunkSent)) throw error
    return undefined
  }
}

/** The last piece was sent and nothing is left unfinished: the computer may have completed the file. */
async function landedOrAgain(entry: CallSaveEntry, effects: CallSaveEffects) {
  const total = wavBytes(entry)
  const landedPath = await findLandedRecording(entry, effects, total)
  if (landedPath) {
    Object.assign(entry, { landedPath, ackedBytes: total, missingPartSeen: undefined })
    effects.persist()
    return undefined
  }
  if (!entry.missingPartSeen) {
    entry.missingPartSeen = true
    effects.persist()
    throw new CallSaveRecheckError(saveReason('电脑还在写录音文件，稍后再核对'))
  }
  const cause = entry.finalChunkError?.trim()
  restart(
    entry,
    cause
      ? saveReason('最后一块发出后电脑上既没有临时文件也没有落地的录音（{reason}）', { reason: cause })
      : saveReason('最后一块发出后电脑上既没有临时文件也没有落地的录音'),
  )
  entry.missingPartSeen = undefined
  return 0
}

/** The unfinished file has a length that no number of pieces gives, and it keeps it. */
function stuckAt(entry: CallSaveEntry, size: number) {
  const { callId, finalChunkError, restarts = 0, transferId } = entry
  if (size >= wavBytes(entry) && restarts >= 1) {
    const reason = finalChunkError?.trim() || saveReason('最后一块没有回执')
    throw new CallSaveTerminalError(
      saveReason('录音已全部传到电脑上，但电脑一直没能把它存成录音文件（{reason}）；临时文件：{path}', {
        reason,
        path: partPathOf(entry),
      }),
    )
  }
  restart(entry, saveReason('电脑上的临时录音文件一直停在 {size} 字节', { size }))
  const uploads = Number(/r(\d+)$/.exec(transferId.slice(callId.length))?.[1] ?? 0)
  entry.transferId = `${callId}r${uploads + 1}`
  entry.untrustedPartSize = undefined
  return 0
}

function restart(entry: CallSaveEntry, reason: string) {
  const { restarts = 0 } = entry
  if (restarts >= mostRestarts) {
    throw new CallSaveTerminalError(
      saveReason('录音已从头重传 {count} 遍仍没能存到电脑上：{reason}', { count: restarts, reason }),
    )
  }
  entry.restarts = restarts + 1
  entry.finalChunkSent = undefined
}

async function readChunk(entry: CallSaveEntry, effects: CallSaveEffects, index: number) {
  const expected = Math.min(spoolSegmentBytes, entry.pcmBytes - index * spoolSegmentBytes)
  if (expected <= 0) throw new CallSaveTerminalError(saveReason('录音段 {index} 超出录音长度', { index }))
  const bytes = await effects.readSegment(index)
  if (bytes.length < expected) {
    throw new CallSaveTerminalError(
      saveReason('录音段 {index} 比记录的短（{got}/{expected} 字节），录音文件不完整', {
        index,
        got: bytes.length,
        expected,
      }),
    )
  }
  const sound = bytes.subarray(0, expected)
  if (index > 0) return sound
  const chunk = new Uint8Array(wavHeaderBytes + expected)
  chunk.set(wavHeader(entry.pcmBytes, recordingSampleRate))
  chunk.set(sound, wavHeaderBytes)
  return chunk
}

const chunkHeader = ({ hostDir, transferId, wavName }: CallSaveEntry, index: number, done: boolean) => ({
  dir: hostDir,
  name: wavName,
  transferId,
  offset: index ? wavHeaderBytes + index * spoolSegmentBytes : 0,
  done,
})

/** The computer completes the file with it: a later try has to know that this may have happened. */
async function sendLastChunk(
  entry: CallSaveEntry,
  effects: CallSaveEffects,
  index: number,
  chunk: Uint8Array,
) {
  const { finalChunkSent } = entry
  entry.finalChunkSent = true
  effects.persist()
  try {
    return await effects.writeChunk(chunkHeader(entry, index, true), chunk)
  } catch (error) {
    if (isNotSent(error)) entry.finalChunkSent = finalChunkSent
    else entry.finalChunkError = saveErrorText(error)
    effects.persist()
    throw error
  }
}

function noteProgress(entry: CallSaveEntry, ackedBytes: number) {
  entry.ackedBytes = ackedBytes
  if (ackedBytes <= (entry.maxAckedBytes ?? 0)) return
  entry.maxAckedBytes = ackedBytes
  entry.attempts = 0
}

function takeLanded(entry: CallSaveEntry, reply: unknown) {
  if (!isRecord(reply) || reply.done !== true) return
  if (typeof reply.path !== 'string' || !reply.path) throw new Error(saveReason('最后一块的回执没有落地路径'))
  entry.landedPath = reply.path
  entry.untrustedPartSize = undefined
  entry.finalChunkError = undefined
}
