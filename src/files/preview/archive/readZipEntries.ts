import { Inflate } from 'fflate'
import { PreviewError } from '../PreviewError.ts'
import { Crc32 } from './crc32.ts'
import type { RangedSource } from './RangedSource.ts'
import { incompleteText, readZipDirectory, unsupportedText, viewOf, type ZipEntry } from './zipDirectory.ts'

const zipReadSliceBytes = 16 * 1024

/** Takes the contents of the entries piece by piece; `last` goes with the last piece of each. */
type ZipSink = (name: string, bytes: Uint8Array, last: boolean) => void

const headerSignature = 0x04034b50
const headerBytes = 30
const stored = 0
const deflated = 8
const encrypted = 1
const tooComplexText = '表格内容过于复杂，请下载后打开'

/**
 * Unpacks the named entries of a ZIP archive, without ever holding more than a piece of it, and answers which of them
 * there are. Whatever an archive says of itself, no more than `cap` bytes come out of it.
 */
export async function readZipEntries(
  source: RangedSource,
  wanted: ReadonlySet<string>,
  sink: ZipSink,
  cap: number,
): Promise<Set<string>> {
  const directory = await readZipDirectory(source, wanted)
  let total = 0
  for (const entry of directory.entries) {
    const dataStart = await findData(source, entry, directory.start)
    if (total + entry.size > cap) throw new PreviewError(tooComplexText)
    const crc = new Crc32()
    let size = 0
    const take = (bytes: Uint8Array, last: boolean) => {
      total += bytes.length
      size += bytes.length
      if (total > cap) throw new PreviewError(tooComplexText)
      crc.add(bytes)
      if (last && (size !== entry.size || crc.value !== entry.crc)) throw new PreviewError('表格数据校验失败')
      sink(entry.name, bytes, last)
    }
    await unpack(source, entry, dataStart, take)
  }
  return new Set(directory.entries.map(({ name }) => name))
}

/** Where the entry's bytes begin, once its own header agrees with the directory. */
async function findData(source: RangedSource, entry: ZipEntry, directoryStart: number) {
  const { flags, method, offset, compressedSize } = entry
  const isSupported =
    !(flags & encrypted) &&
    (method === stored || method === deflated) &&
    offset + headerBytes <= directoryStart
  if (!isSupported) throw new PreviewError(unsupportedText)
  const header = viewOf(await source.read(offset, offset + headerBytes))
  if (header.byteLength < headerBytes || header.getUint32(0, true) !== headerSignature)
    throw new PreviewError(incompleteText)
  const nameEnd = offset + headerBytes + header.getUint16(26, true)
  const name = new TextDecoder().decode(await source.read(offset + headerBytes, nameEnd))
  const agrees =
    name === entry.name && header.getUint16(8, true) === method && !(header.getUint16(6, true) & encrypted)
  if (!agrees) throw new PreviewError('表格目录不一致')
  const start = nameEnd + header.getUint16(28, true)
  if (start + compressedSize > directoryStart) throw new PreviewError(incompleteText)
  return start
}

async function unpack(
  source: RangedSource,
  { method, compressedSize }: ZipEntry,
  start: number,
  take: (bytes: Uint8Array, last: boolean) => void,
) {
  if (!compressedSize) return take(new Uint8Array(), true)
  const inflate = method === deflated ? new Inflate(take) : undefined
  const end = start + compressedSize
  for (let at = start; at < end; at += zipReadSliceBytes) {
    const sliceEnd = Math.min(end, at + zipReadSliceBytes)
    const slice = await source.read(at, sliceEnd)
    if (inflate) inflate.push(slice, sliceEnd === end)
    else take(slice, sliceEnd === end)
  }
}
