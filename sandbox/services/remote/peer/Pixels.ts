import type { Color } from '../../../core/png.ts'
import { glyphHeight, glyphOf } from './glyphs.ts'

interface Area {
  x: number
  y: number
  width: number
  height: number
}

interface Letters {
  x: number
  y: number
  color: Color
  /** How many points wide and high a dot of the letters is. */
  size?: number
}

const wordOf = ([red, green, blue]: Color) => ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0

/** Something to draw on that becomes a picture of a video. */
export class Pixels {
  /** Red, green, blue and 255 for each point. */
  readonly data: Uint8Array
  readonly #words: Uint32Array

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.#words = new Uint32Array(width * height)
    this.data = new Uint8Array(this.#words.buffer)
  }

  /** Whatever lies outside is left out. */
  fill(color: Color, { x, y, width, height }: Area = { x: 0, y: 0, width: this.width, height: this.height }) {
    const word = wordOf(color)
    const left = Math.max(0, Math.round(x))
    const right = Math.min(this.width, Math.round(x + width))
    const bottom = Math.min(this.height, Math.round(y + height))
    for (let row = Math.max(0, Math.round(y)); row < bottom && left < right; row++) {
      this.#words.fill(word, row * this.width + left, row * this.width + right)
    }
  }

  /** One line; answers where the next letter would stand. */
  text(text: string, { x, y, color, size = 1 }: Letters): number {
    let left = x
    for (const character of text) {
      const { rows, width } = glyphOf(character)
      rows.forEach((row, down) => {
        for (let column = 0; column < 16; column++) {
          if (!(row & (0x8000 >> column))) continue
          this.fill(color, { x: left + column * size, y: y + down * size, width: size, height: size })
        }
      })
      left += width * size
    }
    return left
  }

  /** Takes over what another one of the same size shows. */
  copy(other: Pixels) {
    this.data.set(other.data)
  }
}

export const lineHeight = glyphHeight

/** How wide a line would be, in dots. */
export const widthOf = (text: string) =>
  [...text].reduce((width, character) => width + glyphOf(character).width, 0)
