/*
 * Wipes the place from a picture's bytes without changing their number, so that offsets elsewhere
 * in the file still hold. Descriptions are found by searching for their opening signs, not by
 * parsing the picture format, and go to the part for Exif, XMP or film boxes. All of them write
 * through the same Section, which remembers the range changed; the PNG part relies on that to
 * renew checksums afterwards.
 */
import { Crc32 } from '../preview/archive/crc32.ts'
import { emptyMovie } from './movies.ts'
import type { Section } from './Section.ts'

const gpsTag = 0x8825
const pointerTypes = [4, 13]
/**
 * Bytes for one value, by TIFF type number: three values of type 5 take 3 × 8 = 24 bytes.
 */
const valueBytes = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8]
const entryBytes = 12
const mostGpsEntries = 32
const mostValueBytes = 4096
const mostXmpBytes = 1024 * 1024
const mostOfAKind = 20

/**
 * Empties the place in all that describes a picture, wherever its format puts that: the small copies and the film that
 * phones add have descriptions of their own.
 */
export function emptyPicture(section: Section) {
  // Exif offsets count from the sign itself, whereas a film box begins four bytes before its name,
  // with its length.
  const parts: [sign: string, empty: (at: number) => void][] = [
    ['II*\0', (at) => emptyExif(section, at)],
    ['MM\0*', (at) => emptyExif(section, at)],
    ['<rdf:RDF', (at) => emptyXmp(section, at)],
    ['moov', (at) => emptyMovie(section, at - 4, at - 4 + section.view.getUint32(at - 4))],
  ]
  for (const [sign, empty] of parts)
    for (const at of placesOf(sign, section.bytes)) {
      // Reading or writing past the end throws a RangeError; the search then goes on with the next
      // place found.
      try {
        empty(at)
      } catch (error) {
        // The picture's own bytes may look like a sign, and lead nowhere.
        if (!(error instanceof RangeError)) throw error
      }
    }
}

function placesOf(sign: string, bytes: Uint8Array) {
  const [first, ...others] = new TextEncoder().encode(sign)
  const found: number[] = []
  for (let at = bytes.indexOf(first!); at >= 0; at = bytes.indexOf(first!, at + 1)) {
    if (!others.every((byte, index) => bytes[at + 1 + index] === byte)) continue
    // push returns the new length, so the search stops at the twentieth find.
    if (found.push(at) === mostOfAKind) break
  }
  return found
}

/** Takes the GPS directory out of the main one, whose other entries close up, and empties it. */
function emptyExif(section: Section, start: number) {
  const { bytes, view } = section
  const isLittle = bytes[start] === 0x49
  const short = (at: number) => view.getUint16(at, isLittle)
  const long = (at: number) => view.getUint32(at, isLittle)
  const entriesOf = (directory: number) =>
    Array.from({ length: short(directory) }, (_, index) => directory + 2 + index * entryBytes)

  const main = start + long(start + 4)
  const entries = entriesOf(main)
  // Type and count are checked along with the tag, so that chance bytes are less easily taken for
  // the pointer.
  const pointer = entries.find(
    (at) => short(at) === gpsTag && pointerTypes.includes(short(at + 2)) && long(at + 4) === 1,
  )
  if (pointer === undefined) return
  // Must be read before the entries close up, as another entry then lies over the pointer.
  const gps = start + long(pointer + 8)
  // Two bytes of count, the entries, and the four-byte link to the next directory. With three
  // entries and the pointer second, the bytes from main + 26 to main + 42 move to main + 14, and
  // the last twelve are zeroed.
  const end = main + 2 + entries.length * entryBytes + 4
  section.write(pointer, bytes.slice(pointer + entryBytes, end))
  section.fill(end - entryBytes, end)
  // Low byte first: 259 gives 3 and 1, as Uint8Array.from keeps the lowest eight bits. Big-endian
  // files need them reversed.
  const count = [entries.length - 1, (entries.length - 1) >> 8]
  section.write(main, Uint8Array.from(isLittle ? count : count.reverse()))

  if (short(gps) > mostGpsEntries) return
  for (const at of entriesOf(gps)) {
    const length = (valueBytes[short(at + 2)] ?? 0) * long(at + 4)
    const value = start + long(at + 8)
    // Values of up to four bytes sit in the entry itself and go with the directory below, which
    // has to be wiped last because this loop reads it.
    if (length > 4 && length <= mostValueBytes) section.fill(value, value + length)
  }
  section.fill(gps, gps + 2 + short(gps) * entryBytes)
}

const gpsInXmp =
  /\s[\w-]+:GPS[\w-]*\s*=\s*(?:"[^"]*"|'[^']*')|<([\w-]+:GPS[\w-]*)(?:\s[^<>]*)?>[^<]*<\/\1\s*>/gi

function emptyXmp(section: Section, start: number) {
  const text = section.text(start, start + mostXmpBytes)
  const end = text.indexOf('</rdf:RDF>')
  // The text has one character per byte, so an index is also a byte offset. Spaces keep the XML
  // well-formed; without a closing tag nothing is touched.
  for (const { 0: found, index } of text.slice(0, Math.max(0, end)).matchAll(gpsInXmp))
    section.fill(start + index, start + index + found.length, 0x20)
}

const describing = ['eXIf', 'iTXt', 'tEXt', 'zTXt']
/** Texts into which some programs pack what describes a photo. */
const packed = /^(?:Raw profile type (?:exif|app1|xmp)\0|XML:com\.adobe\.xmp\0[^\0])/i

/** Empties the place in all that describes a PNG, whose chunks have checksums. */
export function emptyPng(section: Section) {
  // Goes first, so that the checksums below cover its changes too.
  emptyPicture(section)
  const { bytes, text, view } = section
  // Chunks follow the eight-byte signature: length, type, data and checksum, at least twelve bytes
  // together.
  for (let at = 8, next = 0; at + 12 <= bytes.length; at = next) {
    const [data, end] = [at + 8, at + 8 + view.getUint32(at)]
    next = end + 4
    if (next > bytes.length) return
    if (!describing.includes(text(at + 4, data))) continue
    if (packed.test(text(data, Math.min(end, data + 40)))) {
      // In a tEXt chunk plain text follows the zero after the keyword, so spaces are valid there,
      // which they wouldn't be as compressed data.
      section.write(at + 4, new TextEncoder().encode('tEXt'))
      section.fill(bytes.indexOf(0, data) + 1, end, 0x20)
    }
    // The checksum covers type and data but not the length. An untouched chunk between two changes
    // may be counted in here as well.
    if (section.isChangedWithin(at, end)) section.write(end, checksum(bytes.subarray(at + 4, end)))
  }
}

function checksum(bytes: Uint8Array) {
  const crc = new Crc32()
  crc.add(bytes)
  return Uint8Array.of(crc.value >>> 24, crc.value >>> 16, crc.value >>> 8, crc.value)
}
