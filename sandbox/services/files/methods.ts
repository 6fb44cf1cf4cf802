/*
 * Answers calls about the files of a computer: listing, reading, writing, deleting and a search
 * for films. Writing goes chunk by chunk into a part held per computer, which becomes a file only
 * when its bytes are complete. Until then fs.stat can be asked for the part by its own path and
 * tells how far it reaches. Chunks may come out of turn, except on an old computer.
 */
import type { Computer } from '../../computer/computer.ts'
import { drives, type Files, filesOf } from '../../computer/files.ts'
import { BytesResult, type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { anyText, count, flag, oneOf, optional, params, ShapeError, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const largestChunk = 4 << 20

/** A file that arrives piece by piece, under a name of its own until it is whole. */
interface Part {
  /**
   * By byte offset, so a chunk that is sent again replaces the first and isn't counted twice.
   */
  chunks: Map<number, Buffer>
  /**
   * Known once the chunk marked as done has come, which needn't be the last to arrive.
   */
  end?: number
}

/** By their paths. A list of the folder leaves them out. */
const partsOf = stateOf((_: Computer) => new Map<string, Part>())

const bytesIn = ({ chunks }: Part) => [...chunks.values()].reduce((sum, chunk) => sum + chunk.length, 0)

/** How long the file on the disk is: a chunk that came early leaves a hole before it. */
const reachOf = ({ chunks }: Part) => Math.max(...[...chunks].map(([offset, chunk]) => offset + chunk.length))

/** A name that is taken gets a number: "plan-1.md". */
function freePath(files: Files, dir: string, name: string) {
  const dot = name.lastIndexOf('.')
  // A dot in front starts no extension: ".env" becomes ".env-1", while "a.tar.gz" becomes
  // "a.tar-1.gz".
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  let path = files.join(dir, name)
  for (let n = 1; files.has(path); n++) path = files.join(dir, `${base}-${n}${extension}`)
  return path
}

export const fileMethods: Methods = {
  'fs.list': (call) => {
    const { path } = params(call, { path: anyText, world })
    const files = filesOf(call.computer)
    return files.list(path ? files.spell(path) : call.computer.homeDir)
  },

  'fs.stat': (call) => {
    const { path } = params(call, { path: text, world })
    const files = filesOf(call.computer)
    const part = partsOf(call.computer).get(path)
    if (!part && !files.has(path)) throw new Refusal(`ENOENT: no such file or directory, stat '${path}'`)
    if (!part && files.isFolder(path)) throw new Refusal(`不是文件: ${path}`)
    // A part with only 4 bytes at offset 4 has a size of 8.
    const size = part ? reachOf(part) : files.read(path).length
    return { name: files.name(path), size, mediaType: files.mediaType(path) }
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
    // The flag is only handed back; the bytes are the same with or without it.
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
    // Past the end, subarray gives less or nothing: from 10 bytes, offset 8 and length 4 yield 2,
    // so the count goes along with the answer.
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
    // The name is joined to the folder below, and a separator could lead out of it.
    if (/[\\/]/.test(name)) throw new ShapeError('params.name must not hold a separator')
    checkFolder(dir)
    if ((dataBase64 === undefined) === (call.bytes === undefined))
      throw new ShapeError('a chunk needs either dataBase64 or the bytes of a binary frame')
    const bytes = Buffer.from(call.bytes ?? Buffer.from(dataBase64 ?? '', 'base64'))

    const files = filesOf(call.computer)
    const folder = files.spell(dir)
    const parts = partsOf(call.computer)
    // The transferId keeps two transfers of the same name apart.
    const partPath = files.join(folder, `.${name}.${transferId}.part`)
    const part = parts.get(partPath) ?? { chunks: new Map<number, Buffer>() }
    // An old computer takes chunks only in turn. The check stands before the part is stored, so a
    // refused first chunk leaves nothing behind.
    if (call.computer.old && offset !== bytesIn(part)) throw new Refusal('分块顺序错误')
    parts.set(partPath, part)
    part.chunks.set(offset, bytes)
    if (done) part.end = offset + bytes.length
    // Say 4 bytes come at offset 4 with done: the end is 8 but only 4 are there, so the part
    // waits. Once 4 more come at offset 0, the sum fits. As long as no end is known, it can't.
    if (bytesIn(part) !== part.end) return { done: false }

    parts.delete(partPath)
    // The free name is sought only now, so files made during the transfer count as well.
    const path = freePath(files, folder, name)
    files.write(path, Buffer.concat([...part.chunks].sort(([a], [b]) => a - b).map(([, chunk]) => chunk)))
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
  // Two films beside one page give two entries with the same dir and name.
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
