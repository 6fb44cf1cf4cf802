/*
 * Cuts a file into pieces and writes them into a folder of the computer, several at once. If the
 * computer insists on their order or doesn't answer in time, the whole file goes again from its
 * start, one piece after another. Both ways share `write`, which reads a piece, sends it and
 * counts the progress, and both return the reply that says the file is done.
 */
import { tr } from '#i18n/locale.ts'
import { randomBase36 } from '#platform/randomId.ts'
import { errorMessage, isLinkDownError, isUnconfirmed } from '#relay/errors.ts'
import { abortError, stopIfAborted } from '#shared/aborted.ts'
import { isRecord } from '#shared/records.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'
import { type ChunkSource, readPart } from '../chunkSource.ts'
import {
  type HostCommand,
  hostFileChunkBytes,
  hostFileCommandTimeoutMs,
  InFlight,
  maxHostFileBytes,
  smallHostFileChunkBytes,
} from './hostCommands.ts'

/**
 * `done` marks the piece that reaches the end of the file, which need not be the last to arrive.
 */
interface ChunkHeader {
  dir: string
  name: string
  transferId: string
  offset: number
  done: boolean
}

/** Sends the bytes of a piece as they are, where the computer takes them so. */
export type BinaryWriter = (header: ChunkHeader, bytes: Uint8Array<ArrayBuffer>) => Promise<unknown>

/** What the computer says of a stored file. */
type StoredFile = Record<string, unknown> & { path?: unknown }

/** Some computers take the pieces of a file in their order only. */
const wantsOrder = (error: unknown) => errorMessage(error).includes('分块顺序错误')

/**
 * A broken line is left out: that error goes to the caller, and no second attempt is made.
 */
const ranOutOfTime = (error: unknown) => isUnconfirmed(error) && !isLinkDownError(error)

const storedName = (name: string) => {
  const bare = name.replace(/[/\\]/g, '')
  // Without its slashes a name may be empty, `.` or `..`, none of which can name a file.
  return /^\.{0,2}$/.test(bare) ? 'upload.bin' : bare
}

/** Writes a file of this phone into a folder of a computer. */
export async function uploadFileToHost(
  command: HostCommand,
  file: File | ChunkSource,
  destDir: string,
  onPct?: (percent: number) => void,
  shouldAbort?: () => boolean,
  binaryWriter?: BinaryWriter,
): Promise<StoredFile> {
  const { size } = file
  if (size > maxHostFileBytes) throw new Error(tr('文件过大（>2GB）'))
  await makeFolder(command, destDir)
  const transferId = `${Date.now().toString(36)}-${randomBase36(6)}`
  const head = { dir: destDir, name: storedName(file.name) }

  let pieceBytes = hostFileChunkBytes
  const write = async (id: string, offset: number): Promise<StoredFile | undefined> => {
    // Taken before the first wait. If another attempt has replaced `progress` by the time the
    // reply comes, this piece isn't counted.
    const counted = progress
    const end = Math.min(size, offset + pieceBytes)
    const bytes = new Uint8Array(await (await readPart(file, offset, end)).arrayBuffer())
    const header = { ...head, transferId: id, offset, done: end === size }
    // An empty file goes the base64 way even where raw bytes are taken.
    const reply = await (binaryWriter && size
      ? binaryWriter(header, bytes)
      : command('fs.writeChunk', { ...header, dataBase64: bytesToBase64(bytes) }, hostFileCommandTimeoutMs))
    // A piece may still arrive when its upload has failed or begun anew.
    if (counted === progress) onPct?.(progress.add(end - offset))
    return isRecord(reply) && reply.done === true ? reply : undefined
  }

  let progress = new Progress(size)
  try {
    return await sideBySide((offset) => write(transferId, offset), { size, pieceBytes }, shouldAbort)
  } catch (error) {
    // Replaced before it is decided whether to go on, so pieces still under way tell no more
    // progress even if the upload fails here.
    progress = new Progress(size)
    // A file of up to 512 KiB wouldn't get smaller pieces, so for it a timeout is final.
    const isTooSlow = ranOutOfTime(error) && size > smallHostFileChunkBytes
    if (!(wantsOrder(error) || isTooSlow) || shouldAbort?.()) throw error
    if (isTooSlow) pieceBytes = smallHostFileChunkBytes
  }
  // The new id keeps late pieces of the first attempt out of this one. The piece length passed
  // here has to be the one `write` uses, or there would be gaps or overlaps.
  return oneByOne((offset) => write(`${transferId}r`, offset), { size, pieceBytes }, shouldAbort)
}

const withoutEnd = (path: string) => withoutEnding(path, '/\\')

/** A folder right at the top is there already, and so may be any other. */
async function makeFolder(command: HostCommand, path: string) {
  // Reversed, so the last segment comes first: `/home/me/` gives the name `me` and the parents
  // `home`. With no parent there is nothing to make.
  const [name, ...parents] = path.split(/[/\\]/).filter(Boolean).reverse()
  if (!name || !parents.length) return
  // From `/home/me/` the end is cut to `/home/me`, then the name to `/home/`, then the slash to
  // `/home`.
  const dir = withoutEnd(withoutEnd(path).slice(0, -name.length))
  await command('fs.mkdir', { dir, name }, hostFileCommandTimeoutMs).catch(() => {})
}

type WriteChunk = (offset: number) => Promise<StoredFile | undefined>

interface Cut {
  size: number
  pieceBytes: number
}

async function sideBySide(write: WriteChunk, { size, pieceBytes }: Cut, shouldAbort?: () => boolean) {
  const flight = new InFlight(shouldAbort)
  let stored: StoredFile | undefined
  let next = 0
  // `next === 0` lets an empty file have its one piece. After a stop no piece begins, but the loop
  // still waits for those under way.
  const isLeft = () => (next < size || next === 0) && !shouldAbort?.()
  while (isLeft() || !flight.idle) {
    while (flight.open && isLeft()) {
      const offset = next
      next += pieceBytes
      flight.start(async () => {
        // Replies come in any order, so one without a result must not erase the result of another.
        stored = (await write(offset)) ?? stored
      })
    }
    await flight.change()
    flight.throwFailure()
  }
  return stored ?? unfinished(shouldAbort)
}

async function oneByOne(write: WriteChunk, { size, pieceBytes }: Cut, shouldAbort?: () => boolean) {
  let stored: StoredFile | undefined
  for (let offset = 0; offset < size; offset += pieceBytes) {
    stopIfAborted(shouldAbort)
    stored = (await write(offset)) ?? stored
  }
  return stored ?? unfinished(shouldAbort)
}

/**
 * It never returns, so it can stand behind `??` and leave the callers with a stored file as their
 * result type.
 */
function unfinished(shouldAbort?: () => boolean): never {
  throw shouldAbort?.() ? abortError() : new Error(tr('上传未完成'))
}

class Progress {
  #done = 0
  constructor(private readonly size: number) {}

  /** The percentage once these bytes are counted as well. */
  add(bytes: number) {
    this.#done += bytes
    // An empty file is complete at once, which also avoids dividing by zero.
    return this.size ? Math.min(100, Math.round((this.#done / this.size) * 100)) : 100
  }
}
