import type { Computer } from '../../computer/computer.ts'
import { drives, type Files, filesOf } from '../../computer/files.ts'
import { BytesResult, type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { anyText, count, flag, oneOf, optional, params, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const largestChunk = 4 << 20

/** Files that arrive piece by piece, by the id of their transfer. */
const transfersOf = stateOf((_: Computer) => new Map<string, { chunks: Map<number, Buffer>; end?: number }>())

const bytesIn = (chunks: Map<number, Buffer>) =>
  [...chunks.values()].reduce((sum, chunk) => sum + chunk.length, 0)

export const fileMethods: Methods = {
  'fs.list': (call) => {
    const { path } = params(call, { path: anyText, world })
    const files = filesOf(call.computer)
    return files.list(path ? files.spell(path) : call.computer.homeDir)
  },

  'fs.stat': (call) => {
    const { path } = params(call, { path: text, world })
    const files = filesOf(call.computer)
    return { name: files.name(path), size: files.read(path).length, mediaType: files.mediaType(path) }
  },

  'fs.read': (call) => {
    const { path } = params(call, { path: text, world })
    return whole(call, path)
  },

  'media.read': (call) => {
    const { path, preview } = params(call, {
      path: text,
      preview: optional(oneOf(1)),
      world,
    })
    return { ...whole(call, path), ...(preview && { preview: true }) }
  },

  'fs.readChunk': (call) => {
    const { path, offset, length, binary } = params(call, {
      path: text,
      offset: count,
      length: count,
      binary: optional(oneOf(true)),
      world,
    })
    if (length > largestChunk) throw new ShapeError(`params.length must be at most ${largestChunk}`)
    const bytes = filesOf(call.computer)
      .read(path)
      .subarray(offset, offset + length)
    if (binary) return new BytesResult({ bytes: bytes.length }, bytes)
    return { bytes: bytes.length, dataBase64: bytes.toString('base64') }
  },

  'fs.writeChunk': (call) => {
    const { dir, name, transferId, offset, done, dataBase64 } = params(call, {
      dir: text,
      name: text,
      transferId: text,
      offset: count,
      done: flag,
      dataBase64: optional(anyText),
      world,
    })
    if (/[\\/]/.test(name)) throw new ShapeError('params.name must not hold a separator')
    checkFolder(dir)
    if ((dataBase64 === undefined) === (call.bytes === undefined))
      throw new ShapeError('a chunk needs either dataBase64 or the bytes of a binary frame')
    const bytes = Buffer.from(call.bytes ?? Buffer.from(dataBase64 ?? '', 'base64'))

    const transfers = transfersOf(call.computer)
    const transfer = transfers.get(transferId) ?? { chunks: new Map<number, Buffer>() }
    transfers.set(transferId, transfer)
    if (call.computer.old && offset !== bytesIn(transfer.chunks)) throw new Refusal('分块顺序错误')
    transfer.chunks.set(offset, bytes)
    if (done) transfer.end = offset + bytes.length
    if (bytesIn(transfer.chunks) !== transfer.end) return { done: false }

    transfers.delete(transferId)
    const files = filesOf(call.computer)
    const path = files.join(files.spell(dir), name)
    files.write(path, Buffer.concat([...transfer.chunks].sort(([a], [b]) => a - b).map(([, chunk]) => chunk)))
    return { done: true, path }
  },

  'fs.mkdir': (call) => {
    const { dir, name } = params(call, { dir: text, name: text, world })
    checkFolder(dir)
    if (/[\\/]/.test(name)) throw new Refusal('文件夹名不能包含 / 或 \\')
    const files = filesOf(call.computer)
    const path = files.join(files.spell(dir), name)
    files.makeFolder(path)
    return { path }
  },

  'fs.delete': (call) => {
    const { path } = params(call, { path: text, mode: oneOf('trash', 'permanent'), world })
    filesOf(call.computer).delete(path)
    return null
  },

  'artifacts.scan': (call) => {
    const { baseDir } = params(call, { baseDir: optional(text), world })
    return filmsIn(filesOf(call.computer), baseDir ?? call.computer.homeDir)
  },
}

/** A film is a project when the page lies beside it that it was drawn from. */
function filmsIn(files: Files, folder: string) {
  return files.below(folder).flatMap((film) => {
    const dir = files.parent(film)
    const source = files.join(dir, 'index.html')
    if (!film.endsWith('.mp4') || !files.has(source)) return []
    const keyframes = files.below(files.join(dir, 'keyframes'))
    const design = files.has(files.join(dir, 'DESIGN.md'))
    return [{ dir, name: files.name(dir), source, videos: [film], keyframes, design }]
  })
}

/** Nothing can be put beside the drives. */
function checkFolder(dir: string) {
  if (dir === drives) throw new ShapeError(`params.dir must be a folder, not ${drives}`)
}

function whole({ computer }: Call, path: string) {
  const files = filesOf(computer)
  return { mediaType: files.mediaType(path), dataBase64: files.read(path).toString('base64') }
}
