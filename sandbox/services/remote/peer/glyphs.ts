/*
 * Turns characters into pictures of 16 rows of dots, from the outlines in a WOFF font. `glyphOf`
 * reads the font on its first call and keeps it; `Font` finds a character's number, then its
 * outline and width, fills the outline and remembers the result.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { inflateSync } from 'node:zlib'

/** The shape of a character: its rows from the top, the highest bit of each being its left edge. */
export interface Glyph {
  rows: readonly number[]
  width: number
}

export const glyphHeight = 16

const unitsOfDot = 64
/**
 * Rows 0 to 13 stand above the base line, 14 and 15 below it.
 */
const dotsAboveLine = 14
const onCurve = 1
const isRepeated = 8

/** Letters of nearly every script, made of dots, from a font that is read when the first one is drawn. */
class Font {
  readonly #cmap: Buffer
  readonly #loca: Buffer
  readonly #glyf: Buffer
  readonly #hmtx: Buffer
  readonly #drawn = new Map<string, Glyph>()

  constructor(file: Buffer) {
    const tables = new Map(
      Array.from({ length: file.readUInt16BE(12) }, (_, index) => {
        const entry = 44 + index * 20
        const [from = 0, packed = 0, length = 0] = [4, 8, 12].map((at) => file.readUInt32BE(entry + at))
        const bytes = file.subarray(from, from + packed)
        // WOFF packs a table only where that makes it smaller; equal lengths mean plain bytes.
        return [file.toString('latin1', entry, entry + 4), { bytes, isPacked: packed < length }]
      }),
    )
    const read = (name: string) => {
      const { bytes, isPacked } = tables.get(name)!
      return isPacked ? inflateSync(bytes) : bytes
    }
    this.#loca = read('loca')
    this.#glyf = read('glyf')
    this.#hmtx = read('hmtx')
    this.#cmap = everyCharacter(read('cmap'))
  }

  glyph(character: string): Glyph {
    const known = this.#drawn.get(character)
    if (known) return known
    const index = this.#indexOf(character.codePointAt(0)!)
    // Counts on four bytes for each glyph, of which the first two are its width.
    const glyph = { rows: this.#rows(index), width: this.#hmtx.readUInt16BE(index * 4) / unitsOfDot }
    this.#drawn.set(character, glyph)
    return glyph
  }

  #indexOf(code: number) {
    // Each group holds its first code, its last code and the glyph of the first: if 65 to 90 begin
    // at glyph 40, code 67 is glyph 42. Codes in no group get glyph 0.
    const groups = this.#cmap.readUInt32BE(12)
    for (let at = 16; at < 16 + groups * 12; at += 12) {
      const first = this.#cmap.readUInt32BE(at)
      if (code >= first && code <= this.#cmap.readUInt32BE(at + 4))
        return this.#cmap.readUInt32BE(at + 8) + code - first
    }
    return 0
  }

  /** Fills what the outlines enclose: each edge turns over all dots at its right. */
  #rows(index: number) {
    const rows = Array<number>(glyphHeight).fill(0)
    // Two equal offsets mean a glyph without outlines, such as a space.
    const [from, to] = [this.#loca.readUInt32BE(index * 4), this.#loca.readUInt32BE(index * 4 + 4)]
    for (const outline of from === to ? [] : outlinesOf(this.#glyf.subarray(from, to))) {
      outline.forEach((end, place) => {
        // For the first point this is the last one, which closes the outline.
        const start = outline.at(place - 1)!
        for (let row = 0; row < glyphHeight; row++) {
          const y = dotsAboveLine - row - 0.5
          // Leaves out edges that do not cross the middle of the row, level ones among them, so
          // the division below never meets a zero.
          if (start.y > y === end.y > y) continue
          const x = start.x + ((y - start.y) / (end.y - start.y)) * (end.x - start.x)
          const column = Math.min(16, Math.max(0, Math.round(x)))
          // Edges at columns 3 and 7 leave dots 3 to 6 set, as the second turns the rest back.
          rows[row]! ^= 0xffff >> column
        }
      })
    }
    return rows
  }
}

interface Point {
  x: number
  y: number
}

/** The closed lines of a glyph, measured in dots. */
function outlinesOf(glyph: Buffer): Point[][] {
  const count = glyph.readInt16BE(0)
  if (count <= 0) return []
  const ends = Array.from({ length: count }, (_, index) => glyph.readUInt16BE(10 + index * 2))
  const total = ends.at(-1)! + 1
  let at = 10 + count * 2
  // Skips the glyph's instructions, which begin with their length.
  at += 2 + glyph.readUInt16BE(at)
  const flags: number[] = []
  while (flags.length < total) {
    const flag = glyph[at++]!
    // A repeated flag is followed by how many more points share it: a 3 makes four.
    const times = flag & isRepeated ? glyph[at++]! + 1 : 1
    for (let time = 0; time < times; time++) flags.push(flag)
  }
  // Each coordinate is a step from the one before. A short step is one byte whose sign is in
  // `isSame`; otherwise `isSame` means no step. Both calls move `at`, so x has to be read before
  // y.
  const along = (isShort: number, isSame: number) => {
    let value = 0
    return flags.map((flag) => {
      if (flag & isShort) value += flag & isSame ? glyph[at++]! : -glyph[at++]!
      else if (!(flag & isSame)) {
        value += glyph.readInt16BE(at)
        at += 2
      }
      return value / unitsOfDot
    })
  }
  const xs = along(2, 16)
  const ys = along(4, 32)
  const points = flags.map((flag, index) => ({ x: xs[index]!, y: ys[index]!, isCorner: flag & onCurve }))
  // Each end is the index of an outline's last point. Only points on the curve stay, joined by
  // straight lines.
  return ends.map((end, index) =>
    points.slice(index ? ends[index - 1]! + 1 : 0, end + 1).filter(({ isCorner }) => isCorner),
  )
}

/** The part of the table that has the characters beyond the first 65,536 too. */
function everyCharacter(cmap: Buffer) {
  for (let at = 4; at < 4 + cmap.readUInt16BE(2) * 8; at += 8) {
    const part = cmap.subarray(cmap.readUInt32BE(at + 4))
    if (part.readUInt16BE(0) === 12) return part
  }
  throw new Error('the font has no full table of characters')
}

const file = '@fontsource/unifontex/files/unifontex-latin-400-normal.woff'
let font: Font | undefined

export function glyphOf(character: string): Glyph {
  font ??= new Font(readFileSync(createRequire(import.meta.url).resolve(file)))
  return font.glyph(character)
}
