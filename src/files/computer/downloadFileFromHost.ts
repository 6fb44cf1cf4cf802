import { tr } from '#i18n/locale.ts'
import { isLinkDownError, isUnconfirmed } from '#relay/errors.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { lastSegment } from '#shared/files/paths.ts'
import { isRecord } from '#shared/records.ts'
import { base64ToBytes } from '#shared/text/base64.ts'
import {
  type HostCommand,
  hostFileChunkBytes,
  hostFileChunksInFlight,
  hostFileCommandTimeoutMs,
  InFlight,
  smallHostFileChunkBytes,
} from './hostCommands.ts'

export interface HostFileMeta {
  name: string
  size: number
  mediaType: string
}

interface Range {
  path: string
  offset: number
  length: number
}

export interface HostDownload {
  /** Takes the pieces in the order of the file; the next one waits for it. */
  write: (bytes: Uint8Array<ArrayBuffer>) => unknown
  /** Told before the first piece; it may throw to refuse the file. */
  onMeta?: (meta: HostFileMeta) => void
  onProgress?: (bytesDone: number, total: number) => void
  shouldAbort?: () => boolean
  /** Where the computer can send raw bytes: they come as `binaryBody`. */
  binaryReader?: (range: Range) => Promise<unknown>
}

/** How far requests run ahead of the writer, so that a piece that is late doesn't fill the memory with others. */
const piecesAhead = 2 * hostFileChunksInFlight
/** So often one piece may get lost because the line broke. */
const mostLosses = 5

/** Reads a computer's file piece by piece. */
export async function downloadFileFromHost(
  command: HostCommand,
  path: string,
  { write, onMeta, onProgress, shouldAbort, binaryReader }: HostDownload,
): Promise<HostFileMeta> {
  const meta = readMeta(await command('fs.stat', { path }, hostFileCommandTimeoutMs), path)
  const { size } = meta
  onMeta?.(meta)
  const readOnce =
    binaryReader ?? ((range: Range) => command('fs.readChunk', range, hostFileCommandTimeoutMs))
  let mostBytes = hostFileChunkBytes
  /** What got lost is asked for again, in small pieces if the line had no time for a large one. */
  const read = async (offset: number, length: number) => {
    const parts: Uint8Array<ArrayBuffer>[] = []
    let losses = 0
    for (let done = 0; done < length; ) {
      const asked = Math.min(mostBytes, length - done)
      try {
        const part = readBytes(await readOnce({ path, offset: offset + done, length: asked }), asked)
        parts.push(part)
        done += part.length
        if (part.length < asked) break
      } catch (error) {
        if (!isUnconfirmed(error) || shouldAbort?.()) throw error
        const isCut = isLinkDownError(error) && ++losses <= mostLosses
        if (!isCut && asked <= smallHostFileChunkBytes) throw error
        if (!isCut) mostBytes = smallHostFileChunkBytes
      }
    }
    return parts.length === 1 ? parts[0]! : joined(parts)
  }
  const count = Math.ceil(size / hostFileChunkBytes)
  const arrived = new Map<number, Uint8Array<ArrayBuffer>>()
  const flight = new InFlight(shouldAbort)
  let next = 0
  let done = 0
  for (let index = 0; index < count; index++) {
    for (;;) {
      flight.throwFailure()
      stopIfAborted(shouldAbort)
      while (flight.open && next < Math.min(count, index + piecesAhead)) {
        const piece = next++
        const offset = piece * hostFileChunkBytes
        const length = Math.min(hostFileChunkBytes, size - offset)
        flight.start(async () => {
          arrived.set(piece, await read(offset, length))
        })
      }
      if (arrived.has(index)) break
      await flight.change()
    }
    const bytes = arrived.get(index)!
    arrived.delete(index)
    await write(bytes)
    done += bytes.length
    onProgress?.(done, size)
    // What follows a short piece would stand in the wrong place.
    if (done < size && bytes.length < hostFileChunkBytes) break
  }
  if (done !== size) throw new Error(tr('下载不完整（文件可能已改动）'))
  return meta
}

function joined(parts: readonly Uint8Array[]) {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

function readMeta(reply: unknown, path: string): HostFileMeta {
  const { name, size, mediaType } = isRecord(reply) ? reply : {}
  return {
    name: (typeof name === 'string' && name) || lastSegment(path) || 'download.bin',
    size: Math.max(0, Math.trunc(Number(size)) || 0),
    mediaType: (typeof mediaType === 'string' && mediaType) || 'application/octet-stream',
  }
}

/** The bytes of a reply, when they are as many as it says and no more than were asked for. */
function readBytes(reply: unknown, most: number): Uint8Array<ArrayBuffer> {
  const { bytes, binaryBody, dataBase64 } = isRecord(reply) ? reply : {}
  if (typeof bytes === 'number' && bytes > 0 && bytes <= most) {
    const body =
      binaryBody instanceof Uint8Array
        ? (binaryBody as Uint8Array<ArrayBuffer>)
        : typeof dataBase64 === 'string' && dataBase64.length === Math.ceil(bytes / 3) * 4
          ? base64ToBytes(dataBase64)
          : undefined
    if (body?.length === bytes) return body
  }
  throw new Error(tr('传输中断'))
}
