/*
 * Runs uploads and downloads against computers made of plain functions, and checks the bytes, the
 * commands sent and the progress told. `computer` plays the receiving side and remembers each
 * transfer by its id; `download` plays the sending side, with a reply that each test shapes. The
 * pacing of `InFlight` is tested on a clock moved by hand, so minutes of line time pass at once.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { RelayLinkError, UnconfirmedError } from '#relay/errors.ts'
import { downloadFileFromHost, type HostDownload } from './downloadFileFromHost.ts'
import { type HostCommand, InFlight } from './hostCommands.ts'
import { uploadFileToHost } from './uploadFileToHost.ts'

const MiB = 1024 * 1024
const bytesOf = (length: number) => new Uint8Array(length).map((_, at) => at >> 10)
const fileOf = (length: number, name = 'a.bin') => new File([bytesOf(length)], name)
const pause = () => new Promise((resolve) => setTimeout(resolve, 2))

interface Chunk {
  transferId: string
  offset: number
  done: boolean
  dataBase64: string
  name: string
}

/** A computer that stores what arrives in any order, the last pieces first. */
function computer(inOrder = false) {
  // The parameters are copied, so a test sees them as they were when the command came.
  const commands: [string, Record<string, unknown>][] = []
  const transfers = new Map<string, Chunk[]>()
  let [running, most] = [0, 0]
  const command: HostCommand = async (method, params) => {
    commands.push([method, { ...params }])
    if (method !== 'fs.writeChunk') return null
    const chunk = params as Chunk
    const chunks = transfers.get(chunk.transferId) ?? []
    transfers.set(chunk.transferId, chunks)
    // The highest number of writes under way at once, which shows whether the limit of four holds.
    most = Math.max(most, ++running)
    // The final piece doesn't wait, so it can be stored before others that were begun with it.
    if (!chunk.done) await pause()
    running--
    const arrived = chunks.reduce((sum, { dataBase64 }) => sum + Buffer.from(dataBase64, 'base64').length, 0)
    // The text has to contain the words that the upload looks for, or it wouldn't begin again.
    if (inOrder && chunk.offset !== arrived) throw new Error('分块顺序错误：期望 0')
    chunks.push(chunk)
    // Once the final piece is there, pieces that come after it get the finished reply as well.
    const end = chunks.find(({ done }) => done)
    return end ? { done: true, path: `/stored/${chunk.name}` } : { done: false }
  }
  const stored = () => {
    // Only the transfer begun last counts: after a restart that is the second one, and pieces of
    // the first are left out.
    const last = [...transfers.values()].at(-1) ?? []
    return Buffer.concat(
      [...last].sort((a, b) => a.offset - b.offset).map((chunk) => Buffer.from(chunk.dataBase64, 'base64')),
    )
  }
  return { command, commands, stored, transfers, most: () => most }
}

// The sizes lie around the piece length of 4 MiB: an empty file still takes one command, 4 MiB
// takes one, a byte more takes two, and 25 MiB takes seven.
test.each([0, 1, 4 * MiB, 4 * MiB + 1, 25 * MiB])('a file of %i bytes arrives whole', async (size) => {
  const host = computer()
  const progress: number[] = []
  const reply = await uploadFileToHost(host.command, fileOf(size), '/', (percent) => progress.push(percent))
  expect(reply.path).toBe('/stored/a.bin')
  expect(host.stored().equals(Buffer.from(bytesOf(size)))).toBe(true)
  expect(host.commands).toHaveLength(Math.max(1, Math.ceil(size / (4 * MiB))))
  expect(host.most()).toBeLessThanOrEqual(4)
  expect(progress.at(-1)).toBe(100)
})

test('a computer that wants the pieces in their order gets the whole file again', async () => {
  const host = computer(true)
  const progress: number[] = []
  await uploadFileToHost(host.command, fileOf(9 * MiB), '/', (percent) => progress.push(percent))
  // Only the end is compared, because the first attempt tells progress too. One by one, 4, 8 and 9
  // of 9 MiB give 44, 89 and 100.
  expect(progress.slice(-3)).toEqual([44, 89, 100])
  const [first, again] = [...host.transfers.keys()]
  expect(again).toBe(`${first}r`)
  expect(host.stored().equals(Buffer.from(bytesOf(9 * MiB)))).toBe(true)
})

test.each([
  ['/home/me/', 'a/b.txt', { dir: '/home', name: 'me' }, 'ab.txt'],
  ['C:\\work\\in', '..', { dir: 'C:\\work', name: 'in' }, 'upload.bin'],
  ['/top', '\\', undefined, 'upload.bin'],
])('into %s, the file %s', async (folder, name, made, stored) => {
  const { command, commands } = computer()
  await uploadFileToHost(command, fileOf(1, name), folder)
  // No folder is made for `/top`, so there the search finds no command and gives undefined.
  expect(commands.find(([method]) => method === 'fs.mkdir')?.[1]).toEqual(made)
  expect(commands.at(-1)?.[1]).toMatchObject({ dir: folder, name: stored })
})

test('an upload ends with its first failure, or when it is stopped', async () => {
  const broken: HostCommand = async () => {
    throw new Error('磁盘已满')
  }
  await expect(uploadFileToHost(broken, fileOf(9 * MiB), '/')).rejects.toThrow('磁盘已满')
  const { command, commands } = computer()
  // Stops as soon as the first command is recorded. The folder `/` needs no `fs.mkdir`, so that
  // command is the first piece, and no second one may follow.
  const stopped = uploadFileToHost(command, fileOf(25 * MiB), '/', undefined, () => commands.length > 0)
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' })
  expect(commands).toHaveLength(1)
})

test.each([
  ['quick', 500, 4],
  ['slow', 12_000, 2],
  ['very slow', 71_000, 1],
])('on a %s line no piece runs out of time behind the others', async (_, pieceMs, most) => {
  const clock = new ManualClock()
  const flight = new InFlight(undefined, clock)
  let line = Promise.resolve()
  // The line carries one piece after another: each waits for those before it and then takes
  // `pieceMs` itself.
  const carry = () => {
    line = line.then(() => new Promise((resolve) => clock.after(pieceMs, resolve)))
    return line
  }
  const began: number[] = []
  for (let round = 0; round < 5; round++) {
    let count = 0
    for (; flight.open; count++) flight.start(carry)
    began.push(count)
    const change = flight.change()
    await clock.advance(pieceMs)
    await change
  }
  // The first piece goes alone and sets the limit: 30 s hold 60 pieces of 500 ms, capped at four,
  // two of 12 s, and none of 71 s, which still leaves one. After that one piece ends in each round
  // and one takes its place. The second of a group takes twice as long but shared the line with
  // another, so its measured time stays the same.
  expect(began).toEqual([1, most, 1, 1, 1])
})

test('on a line that is too slow for large pieces a file goes in small ones', async () => {
  const host = computer()
  // A piece of 4 MiB is about 5.3 Mi characters in base64 and gets no answer; one of 512 KiB is
  // about 0.7 Mi and passes.
  const slow: HostCommand = (method, params, timeoutMs) =>
    (params as Chunk).dataBase64?.length > 2 * MiB
      ? Promise.reject(new UnconfirmedError('no answer'))
      : host.command(method, params, timeoutMs)
  const progress: number[] = []
  await uploadFileToHost(slow, fileOf(5 * MiB), '/', (percent) => progress.push(percent))
  expect(host.stored().equals(Buffer.from(bytesOf(5 * MiB)))).toBe(true)
  expect(progress.at(-1)).toBe(100)
})

/**
 * Makes three pieces: two of 4 MiB and one of 1 MiB and 5 bytes.
 */
const source = bytesOf(9 * MiB + 5)

function download(reply: (offset: number, bytes: Uint8Array) => object, options: Partial<HostDownload> = {}) {
  const written: Uint8Array[] = []
  const command: HostCommand = async (method, params) => {
    // Only the size is told, so the name has to come from the path and the media type from the
    // default.
    if (method === 'fs.stat') return { size: source.length }
    const { offset, length } = params as { offset: number; length: number }
    if (offset === 0) await pause()
    return reply(offset, source.subarray(offset, offset + length))
  }
  const write = (bytes: Uint8Array) => written.push(bytes)
  return { written, done: downloadFileFromHost(command, 'C:\\资料\\a.bin', { write, ...options }) }
}

const inBase64 = (_: number, bytes: Uint8Array) => ({
  bytes: bytes.length,
  dataBase64: Buffer.from(bytes).toString('base64'),
})

test.each([
  ['as base64', inBase64],
  ['as raw bytes', (_: number, bytes: Uint8Array) => ({ bytes: bytes.length, binaryBody: bytes })],
])('a file comes down in its order %s', async (_, reply) => {
  const progress: number[] = []
  const { written, done } = download(reply, { onProgress: (bytes) => progress.push(bytes) })
  expect(await done).toEqual({ name: 'a.bin', size: source.length, mediaType: 'application/octet-stream' })
  expect(Buffer.concat(written).equals(Buffer.from(source))).toBe(true)
  expect(progress).toEqual([4 * MiB, 8 * MiB, source.length])
})

test.each<[string, (offset: number, bytes: Uint8Array) => object, string]>([
  [
    'a short piece',
    (at, bytes) => inBase64(at, at ? bytes : bytes.subarray(1)),
    '下载不完整（文件可能已改动）',
  ],
  ['a wrong length', (at, bytes) => ({ ...inBase64(at, bytes), bytes: 7 }), '传输中断'],
  ['no bytes', () => ({ bytes: 0, dataBase64: '' }), '传输中断'],
])('%s ends the download', async (_, reply, message) => {
  // The short first piece ends the loop before the size is reached. A stated 7 bytes would need 12
  // base64 characters, and a count of 0 is refused outright.
  await expect(download(reply).done).rejects.toThrow(message)
})

test('pieces that a cut line lost are asked for again, and small ones on a slow line', async () => {
  let cuts = 0
  const { written, done } = download((at, bytes) => {
    // Three losses stay below the five that one piece may have, so the fourth request brings it.
    if (at === 4 * MiB && cuts++ < 3) throw new RelayLinkError('cut')
    if (bytes.length > 2 * MiB && at > 4 * MiB) throw new UnconfirmedError('no answer')
    return inBase64(at, bytes)
  })
  await done
  expect(Buffer.concat(written).equals(Buffer.from(source))).toBe(true)
  // Without any answer the first request drops to 512 KiB, and when that fails too, the error goes
  // to the caller.
  const gone = download(() => {
    throw new UnconfirmedError('no answer')
  })
  await expect(gone.done).rejects.toThrow('no answer')
})

test('a refused or stopped download writes nothing more', async () => {
  const refused = download(inBase64, {
    onMeta() {
      throw new Error('太大')
    },
  })
  await expect(refused.done).rejects.toThrow('太大')
  // `stopped` can be used here because the download first asks this after the reply to `fs.stat`,
  // when the constant has been set.
  const stopped = download(inBase64, { shouldAbort: () => stopped.written.length > 0 })
  await expect(stopped.done).rejects.toMatchObject({ name: 'AbortError' })
  expect(stopped.written).toHaveLength(1)
})

test('a piece that is late doesn’t fill the memory with those behind it', async () => {
  const binaryBody = new Uint8Array(4 * MiB)
  let asked = 0
  let arrive = () => {}
  const second = new Promise<void>((resolve) => {
    arrive = resolve
  })
  const command: HostCommand = async (method, params) => {
    if (method === 'fs.stat') return { size: 15 * binaryBody.length }
    asked++
    if ((params as { offset: number }).offset === binaryBody.length) await second
    return { bytes: binaryBody.length, binaryBody }
  }
  const done = downloadFileFromHost(command, '/a', { write: () => {} })
  await new Promise((resolve) => setTimeout(resolve, 50))
  // While the second piece is missing, requests may run eight ahead of index 1, so pieces 0 to 8
  // have been asked for.
  expect(asked).toBe(9)
  arrive()
  await done
  expect(asked).toBe(15)
})
