/*
 * Paints one picture of a display from what phones have done to the computer. It works from back
 * to front, from wall, bar and page to clicks and pointer, so later steps cover earlier ones and
 * their order matters. All measures grow with the size of the picture, and `wrap` breaks the notes
 * into rows and also finds the caret.
 */
import type { Color } from '../../../core/png.ts'
import { lineHeight, type Pixels, widthOf } from '../peer/Pixels.ts'
import type { Display } from './displays.ts'
import type { PlayedDesktop } from './PlayedDesktop.ts'

const colors = {
  bar: [24, 30, 44],
  barText: [232, 236, 244],
  walls: { 'built-in': [58, 96, 140], upright: [96, 76, 128] },
  paper: [252, 251, 247],
  edge: [200, 204, 212],
  ink: [28, 32, 40],
  held: [206, 64, 48],
  buttons: [
    [255, 176, 32],
    [120, 200, 120],
    [230, 110, 180],
  ],
  pointer: [255, 255, 255],
} satisfies Record<string, Color | readonly Color[] | Record<string, Color>>

/** Draws the display with a page of notes, what is held down, the last clicks and the pointer. */
export function paintDesktop(
  pixels: Pixels,
  desktop: PlayedDesktop,
  display: Display,
  title: string,
  now: number,
) {
  const { width, height } = pixels
  // Points for each dot of a letter: 960 and 1280 give 2, 1920 gives 3. With 2, a line is 32
  // points high.
  const size = Math.ceil(Math.max(width, height) / 700)
  const line = lineHeight * size
  const margin = line
  pixels.fill(colors.walls[display.id])

  pixels.fill(colors.bar, { x: 0, y: 0, width, height: line * 1.5 })
  const onBar = { y: line / 4, color: colors.barText, size }
  pixels.text(title, { ...onBar, x: margin })
  const time = new Date(now).toISOString().slice(11, 19)
  pixels.text(time, { ...onBar, x: width - margin - widthOf(time) * size })

  // The page ends five lines above the lower edge, one line clear of the lower bar, which is four
  // high.
  const page = { x: margin, y: line * 2.5, width: width - 2 * margin, height: height - line * 7.5 }
  pixels.fill(colors.edge, {
    x: page.x - size,
    y: page.y - size,
    width: page.width + 2 * size,
    height: page.height + 2 * size,
  })
  pixels.fill(colors.paper, page)
  const columns = Math.floor((page.width - line) / size)
  const rows = wrap(desktop.notes.text, columns)
  // Rows fill from the start, so the text before the caret breaks where the whole text does, and
  // its last row is the caret's.
  const caret = wrap(desktop.notes.before, columns)
  const visible = Math.floor(page.height / line) - 1
  // Keeps the caret in view: if 10 rows fit and it stands in the 15th, the first 5 are left out.
  const first = Math.max(0, caret.length - visible)
  const left = page.x + line / 2
  const top = (row: number) => page.y + line / 2 + (row - first) * line
  rows.slice(first, first + visible).forEach((row, index) => {
    pixels.text(row, { x: left, y: top(first + index), color: colors.ink, size })
  })
  const end = { x: left + widthOf(caret.at(-1)!) * size, y: top(caret.length - 1) }
  // The caret blinks, shown for the first half of each second.
  if (now % 1000 < 500) pixels.fill(colors.ink, { ...end, width: size, height: line })

  const { keys, buttons, scrolled, shortcut } = desktop
  const held = [...keys, ...[...buttons].map((button) => ['Left', 'Middle', 'Right'][button])]
  const facts = [
    { text: `Held: ${held.join(' + ') || 'nothing'}`, color: held.length ? colors.held : colors.barText },
    { text: `Shortcut: ${shortcut || 'none'}`, color: colors.barText },
    { text: `Scrolled: ${Math.round(scrolled.x)}, ${Math.round(scrolled.y)}`, color: colors.barText },
  ]
  pixels.fill(colors.bar, { x: 0, y: height - line * 4, width, height: line * 4 })
  facts.forEach(({ text, color }, index) => {
    pixels.text(text, { x: margin, y: height - line * (3.5 - index), color, size })
  })

  for (const { x, y, button } of desktop.clicks) {
    const at = { x: x * width - 3 * size, y: y * height - 3 * size }
    pixels.fill(colors.buttons[button]!, { ...at, width: 6 * size, height: 6 * size })
  }
  paintPointer(pixels, desktop.pointer.x * width, desktop.pointer.y * height, size)
}

/** An arrow whose tip lies on the point, dark with a light edge. */
function paintPointer(pixels: Pixels, x: number, y: number, size: number) {
  // The light shape, wider by `size` on every side, comes first; the dark one over it leaves the
  // edge.
  for (const edge of [size, 0]) {
    for (let row = 0; row < 16; row++) {
      const width = (row < 12 ? row + 1 : 5) * size
      pixels.fill(edge ? colors.pointer : colors.ink, {
        x: x - edge,
        y: y + row * size - edge,
        width: width + 2 * edge,
        height: size + 2 * edge,
      })
    }
  }
}

/** The lines of a text that is `width` dots wide. */
function wrap(text: string, width: number) {
  // Breaks between any two characters. An empty paragraph still gives one empty row, so there is
  // always a last row for the caret.
  return text.split('\n').flatMap((paragraph) => {
    const lines = ['']
    let used = 0
    for (const character of paragraph) {
      const more = widthOf(character)
      if (used + more > width) {
        lines.push('')
        used = 0
      }
      lines[lines.length - 1] += character
      used += more
    }
    return lines
  })
}
