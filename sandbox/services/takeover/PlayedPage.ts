/*
 * Plays a sign-in page in memory and paints it pixel by pixel. Pointer, wheel and key input
 * changes the typed values, the focus, the scroll position and whether somebody is signed in; the
 * picture is derived from that state when asked for, so no input method has to order a redraw.
 * Positions are parts of the page's width and height, but scrolled is in pixels, and #shift
 * converts between the two.
 */
import type { Color } from '../../core/png.ts'
import { pictureOf } from '../remote/browser/pictureOf.ts'
import { Pixels } from '../remote/peer/Pixels.ts'

const width = 960
const height = 600

interface Field {
  id: string
  kind: string
  /** Its upper edge as a part of the page's height. */
  y: number
}

const fields: readonly Field[] = [
  { id: 'name', kind: 'email', y: 0.38 },
  { id: 'password', kind: 'password', y: 0.52 },
]
/**
 * The button shares this x and width, so one column check serves for both fields and button.
 */
const box = { x: 0.33, width: 0.34, height: 0.09 }
const button = { y: 0.67, height: 0.09 }
/**
 * In pixels: at a height of 600 the page moves up by a third at most.
 */
const mostScroll = 200

/**
 * The end is left out, so ranges that touch don't overlap.
 */
const isWithin = (value: number, from: number, length: number) => value >= from && value < from + length

/** A page that wants somebody to sign in: two fields and a button. */
export class PlayedPage {
  readonly values: Record<string, string> = { name: '', password: '' }
  focused: string | undefined
  isSignedIn = false
  scrolled = 0
  /**
   * One press at a time: a second start replaces the first, whose end is then ignored.
   */
  #press: { id: string; x: number; y: number } | undefined
  #drawn: { key: string; pixels: Pixels } | undefined

  get dataUrl() {
    return pictureOf(this.pixels)
  }

  /** What a picture of it comes with. */
  get frame() {
    // Targets are given as they appear on the screen: scrolled by 60, the name field moves from
    // 0.38 to 0.28.
    return {
      width,
      height,
      inputTargets: this.isSignedIn
        ? []
        : fields.map(({ id, kind, y }) => ({ ...box, id, kind, y: y - this.#shift })),
      ...(this.focused && { focusedTargetId: this.focused }),
    }
  }

  get #shift() {
    return this.scrolled / height
  }

  point(id: string, phase: string, x: number, y: number) {
    if (phase === 'start') this.#press = { id, x, y }
    const press = this.#press
    // Only the end or cancel of the held press gets past here. Both lift it, but only an end can
    // be a tap.
    if (phase === 'start' || phase === 'move' || press?.id !== id) return
    this.#press = undefined
    const isTap = phase === 'end' && Math.hypot(press.x - x, press.y - y) < 0.02
    // The point is relative to what is visible, so the scroll is added: a tap at 0.3 with 60
    // scrolled lands at 0.4, inside the name field.
    if (isTap && !this.isSignedIn) this.#tap(x, y + this.#shift)
  }

  /** Somebody has a finger on it. */
  get isPressed() {
    return this.#press !== undefined
  }

  /** Whoever held it is gone. */
  letGo() {
    this.#press = undefined
  }

  #tap(x: number, y: number) {
    const isInColumn = isWithin(x, box.x, box.width)
    // A tap anywhere but on a field takes the focus away.
    this.focused = isInColumn ? fields.find((field) => isWithin(y, field.y, box.height))?.id : undefined
    if (isInColumn && isWithin(y, button.y, button.height)) this.#signIn()
  }

  #signIn() {
    this.focused = undefined
    // Any text in both fields will do. If one is empty, the page stays as it is but has lost its
    // focus.
    this.isSignedIn = Object.values(this.values).every(Boolean)
  }

  scroll(by: number) {
    this.scrolled = Math.min(mostScroll, Math.max(0, this.scrolled + by))
  }

  insert(text: string) {
    if (this.focused) this.values[this.focused] += text
  }

  key(key: string) {
    const at = this.focused
    if (!at) return
    // Spreading splits by code point, so a character made of two UTF-16 units goes in one step.
    if (key === 'Backspace') this.values[at] = [...this.values[at]!].slice(0, -1).join('')
    // Behind the last field there is none, so Tab there clears the focus.
    if (key === 'Tab') this.focused = fields[fields.findIndex(({ id }) => id === at) + 1]?.id
    if (key === 'Enter') this.#signIn()
  }

  /** The same object until it looks different. */
  get pixels() {
    const { focused, isSignedIn, scrolled } = this
    // The lengths are enough, since each letter is drawn as the same dot; swapping one letter for
    // another keeps the old picture.
    const typed = Object.values(this.values).map((value) => [...value].length)
    const key = JSON.stringify([focused, isSignedIn, scrolled, typed])
    if (this.#drawn?.key !== key) {
      const pixels = new Pixels(width, height)
      for (let at = 0; at < width * height; at++) {
        const color = this.#colorAt((at % width) / width, Math.floor(at / width) / height + this.#shift)
        pixels.data.set([...color, 255], at * 4)
      }
      this.#drawn = { key, pixels }
    }
    return this.#drawn.pixels
  }

  /**
   * Works from the outside in, and the first match wins: top bar, background, then the card and
   * what is on it.
   */
  #colorAt(x: number, y: number): Color {
    if (y < 0.1) return isWithin(x, 0.03, 0.12) && isWithin(y, 0.035, 0.03) ? [255, 255, 255] : [46, 84, 140]
    if (!isWithin(x, 0.28, 0.44) || !isWithin(y, 0.2, 0.64)) return [232, 236, 242]
    // The factor is 960 / 600, which measures x in page heights and so makes the disc round.
    if (this.isSignedIn) return Math.hypot((x - 0.5) * 1.6, y - 0.5) < 0.12 ? [56, 160, 96] : [255, 255, 255]
    if (isWithin(x, box.x, 0.16) && isWithin(y, 0.27, 0.035)) return [40, 48, 62]
    if (!isWithin(x, box.x, box.width)) return [255, 255, 255]
    if (isWithin(y, button.y, button.height)) {
      return isWithin(x, 0.46, 0.08) && isWithin(y, 0.7, 0.03) ? [255, 255, 255] : [46, 84, 140]
    }
    const field = fields.find((field) => isWithin(y, field.y, box.height))
    return field ? this.#fieldColor(field, x, y - field.y) : [255, 255, 255]
  }

  /** Each letter is a dot. */
  #fieldColor({ id }: Field, x: number, y: number): Color {
    // Letters sit in cells of 0.012, the first starting one cell in from the left edge. A place of
    // 2.5 is the middle of the third letter.
    const place = (x - box.x - 0.012) / 0.012
    const isDot = Math.hypot((place % 1) - 0.5, (y - box.height / 2) / 0.019) < 0.32
    if (place >= 0 && place < [...this.values[id]!].length && isDot) return [40, 48, 62]
    // 0.003 of the width and 0.005 of the height are both about 3 pixels, so the border is equally
    // thick all round.
    const isEdge = Math.min(x - box.x, box.x + box.width - x) < 0.003 || Math.min(y, box.height - y) < 0.005
    if (isEdge) return this.focused === id ? [46, 110, 220] : [190, 198, 210]
    return [250, 251, 253]
  }
}
