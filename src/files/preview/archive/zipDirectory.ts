/*
 * Reads the directory at the end of a ZIP archive and picks out the entries that a caller wants.
 * `findDirectory` searches the tail of the file for the end record, and `readZipDirectory` then
 * loads the directory it points to and walks it entry by entry. The numbers are passed on as the
 * archive claims them; `readZipEntries` compares them with the data.
 */
import { PreviewError } from '../PreviewError.ts'
import type { RangedSource } from './RangedSource.ts'

export interface ZipEntry {
  name: string
  flags: number
  method: number
  crc: number
  compressedSize: number
  /**
   * Once unpacked, by the archive's own word.
   */
  size: number
  /** Where the entry's own header stands. */
  offset: number
}

interface ZipDirectory {
  /** Where the directory begins: everything that it names lies before it. */
  start: number
  /**
   * In the order of the directory, with no name twice.
   */
  entries: ZipEntry[]
}

export const incompleteText = '表格文件不完整'
export const unsupportedText = '表格压缩格式暂不支持，请下载后打开'

const endSignature = 0x06054b50
const entrySignature = 0x02014b50
/**
 * The fixed part of each record; names, extra fields and comments follow it.
 */
const endBytes = 22
const entryBytes = 46
const longestComment = 0xffff
/**
 * The directory is held in memory whole, so its size needs a bound.
 */
const largestDirectory = 16 * 1024 * 1024
/** Stands where a number is too large for the old format. */
const elsewhere = 0xffffffff

/**
 * The offset matters: the bytes may be a window into a larger buffer, whose beginning would be
 * read otherwise.
 */
export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

/** Finds the named entries in the directory of a ZIP archive. */
export async function readZipDirectory(
  source: RangedSource,
  wanted: ReadonlySet<string>,
): Promise<ZipDirectory> {
  const { count, size, start } = await findDirectory(source)
  const bytes = await source.read(start, start + size)
  const view = viewOf(bytes)
  const names = new TextDecoder()
  const entries = new Map<string, ZipEntry>()
  for (let index = 0, at = 0; index < count; index++) {
    // The bounds come first, or reading the signature past the end would throw a RangeError
    // instead of a message for the reader.
    const isEntry = at + entryBytes <= bytes.length && view.getUint32(at, true) === entrySignature
    if (!isEntry) throw new PreviewError('表格目录不完整')
    const nameEnd = at + entryBytes + view.getUint16(at + 28, true)
    // Extra field and comment aren't used, but have to be stepped over to reach the next entry: a
    // name of 1 byte with neither puts it 47 bytes on.
    const end = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true)
    if (end > bytes.length) throw new PreviewError('表格目录不完整')
    const name = names.decode(bytes.subarray(at + entryBytes, nameEnd))
    if (wanted.has(name)) {
      // Which of the two is meant can't be told; names that nobody wants may repeat.
      if (entries.has(name)) throw new PreviewError('表格包含重复文件，无法安全预览')
      entries.set(name, {
        name,
        flags: view.getUint16(at + 8, true),
        method: view.getUint16(at + 10, true),
        crc: view.getUint32(at + 16, true),
        compressedSize: view.getUint32(at + 20, true),
        size: view.getUint32(at + 24, true),
        offset: view.getUint32(at + 42, true),
      })
    }
    at = end
  }
  return { start, entries: [...entries.values()] }
}

async function findDirectory(source: RangedSource) {
  // The record stands at most 22 + 65,535 bytes before the end, so no more than that is read.
  const tailStart = Math.max(0, source.size - endBytes - longestComment)
  const tail = await source.read(tailStart, source.size)
  const view = viewOf(tail)
  // A file shorter than the record makes `at` negative at once and ends up as incomplete.
  for (let at = tail.length - endBytes; at >= 0; at--) {
    if (view.getUint32(at, true) !== endSignature) continue
    // A comment may hold the signature too: the real record reaches to the end of the file.
    if (at + endBytes + view.getUint16(at + 20, true) !== tail.length) continue
    const [disk, directoryDisk] = [view.getUint16(at + 4, true), view.getUint16(at + 6, true)]
    const count = view.getUint16(at + 10, true)
    const [size, start] = [view.getUint32(at + 12, true), view.getUint32(at + 16, true)]
    // Numbers at their maximum point to the later ZIP64 format. The directory also has to end
    // before the end record, whose place in the file is `tailStart + at`.
    const isSupported =
      disk === 0 &&
      directoryDisk === 0 &&
      count !== 0xffff &&
      start !== elsewhere &&
      size <= largestDirectory &&
      start + size <= tailStart + at
    if (!isSupported) throw new PreviewError(unsupportedText)
    return { count, size, start }
  }
  throw new PreviewError(incompleteText)
}
