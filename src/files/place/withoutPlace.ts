import { type ChunkSource, readPart } from '../chunkSource.ts'
import { emptyMovie } from './movies.ts'
import { emptyPicture, emptyPng } from './pictures.ts'
import { type Change, Section } from './Section.ts'

/** Gives the part of a file that tells of its place, once that is empty. */
type Read = (start: number, end: number) => Promise<Section>

const mostPictureBytes = 64 * 1024 * 1024
const mostMovieBytes = 64 * 1024 * 1024
const mostBoxes = 1000

const inPicture = (empty: (section: Section) => void) => async (read: Read) => {
  const section = await read(0, mostPictureBytes)
  empty(section)
  return section
}

/** By their first bytes, for names are often wrong. */
const formats: readonly [RegExp, (read: Read, size: number) => Promise<Section | undefined>][] = [
  [/^.PNG\r\n/, inPicture(emptyPng)],
  [/^(?:\xff\xd8\xff|RIFF.{4}WEBP|II\*\0|MM\0\*)/s, inPicture(emptyPicture)],
  [/^.{4}ftyp(?:hei|hev|mif|msf|avi)/s, inPicture(emptyPicture)],
  [/^.{4}(?:ftyp|moov|mdat|wide|free|skip)/s, inMovie],
]

/** Only what describes a film is read, which may stand behind gigabytes. */
async function inMovie(read: Read, size: number) {
  for (let at = 0, boxes = 0; at + 16 <= size && boxes < mostBoxes; boxes++) {
    const { text, view } = await read(at, at + 16)
    const short = view.getUint32(0)
    const length = short === 1 ? Number(view.getBigUint64(8)) : short || size - at
    if (length < 8) return undefined
    if (text(4, 8) === 'moov') {
      if (length > mostMovieBytes) return undefined
      const section = await read(at, at + length)
      emptyMovie(section)
      return section
    }
    at += length
  }
  return undefined
}

/**
 * What other people may have of a file: a photo or film no longer tells where it was taken, and is the same in all else,
 * its length included. A file that nobody understands stays as it is; it throws while the file can't be read.
 */
export async function withoutPlace<Source extends Blob | ChunkSource>(file: Source): Promise<Source> {
  const read: Read = async (start, end) => {
    const part = await readPart(file, start, Math.min(end, file.size))
    return new Section(new Uint8Array(await part.arrayBuffer()), start)
  }
  try {
    const head = (await read(0, 12)).text(0, 12)
    const [, empty] = formats.find(([sign]) => sign.test(head)) ?? []
    const change = (await empty?.(read, file.size))?.change
    return change ? (changed(file, change) as Source) : file
  } catch (error) {
    // It leads beyond its own end.
    if (error instanceof RangeError) return file
    throw error
  }
}

function changed(file: Blob | ChunkSource, { at, bytes }: Change): Blob | ChunkSource {
  const end = at + bytes.length
  if (file instanceof Blob) {
    const parts = [file.slice(0, at), bytes, file.slice(end)]
    const { type } = file
    return file instanceof File
      ? new File(parts, file.name, { type, lastModified: file.lastModified })
      : new Blob(parts, { type })
  }
  const { name, size, type } = file
  return {
    name,
    size,
    type,
    async slice(from: number, to: number) {
      const part = await file.slice(from, to)
      const [first, last] = [Math.max(from, at), Math.min(from + part.length, end)]
      if (first < last) part.set(bytes.subarray(first - at, last - at), first - from)
      return part
    },
  }
}
