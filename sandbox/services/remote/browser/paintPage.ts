/*
 * Paints a played web page into a pixel buffer: the heading, the fields with their values, the
 * send button and the link, then the bar with the host, and the pointer last. Later fills cover
 * earlier ones, so this order matters. What belongs to the page is shifted up by the scrolled
 * distance, whereas the bar and the pointer keep their place in the picture.
 */
import type { Color } from '../../../core/png.ts'
import { lineHeight, type Pixels, widthOf } from '../peer/Pixels.ts'
import { fieldBox, fields, linkBox, type PlayedSite, sendBox } from './PlayedSite.ts'

const colors = {
  paper: [255, 255, 255],
  bar: [31, 77, 58],
  onBar: [240, 246, 242],
  ink: [28, 36, 32],
  dim: [104, 116, 110],
  edge: [196, 204, 200],
  focus: [31, 122, 85],
  pointer: [214, 92, 44],
} satisfies Record<string, Color>

const size = 2
const line = lineHeight * size

/** Draws the page, and where the assistant points at just now. */
export function paintPage(pixels: Pixels, site: PlayedSite, pointer: { x: number; y: number } | undefined) {
  pixels.fill(colors.paper)
  const top = -site.scrolled
  const { host } = new URL(site.url)
  pixels.text(site.isSent ? '已发送 Sent' : '联系我们 Contact us', {
    x: 40,
    y: top + 110,
    color: colors.ink,
    size,
  })
  for (const field of fields) {
    const { x, y, width, height } = fieldBox(field)
    const isFocused = site.focused === field.id
    pixels.text(field.label, { x, y: top + y - 24, color: colors.dim })
    frame(pixels, { x, y: top + y, width, height }, isFocused ? colors.focus : colors.edge)
    const value = site.values[field.id]!
    const shown = field.kind === 'password' ? '•'.repeat(value.length) : value.replaceAll('\n', ' ↵ ')
    // The text starts 14 pixels inside the box and may take up width - 40, which leaves room at
    // the right for the caret drawn after its end.
    const end = pixels.text(tail(shown, width - 40), { x: x + 14, y: top + y + 14, color: colors.ink, size })
    if (isFocused) pixels.fill(colors.focus, { x: end + 2, y: top + y + 12, width: 3, height: line + 4 })
  }
  pixels.fill(colors.focus, { ...sendBox, y: top + sendBox.y })
  const centred = sendBox.x + (sendBox.width - widthOf('发送 Send') * size) / 2
  pixels.text('发送 Send', { x: centred, y: top + sendBox.y + 14, color: colors.onBar, size })
  pixels.text('下一页 Next page', { x: linkBox.x, y: top + linkBox.y + 6, color: colors.focus, size })

  // Painted after the page, so that what is scrolled upwards disappears behind the bar.
  pixels.fill(colors.bar, { x: 0, y: 0, width: pixels.width, height: 72 })
  pixels.text(host, { x: 40, y: 20, color: colors.onBar, size })
  if (pointer) {
    // The pointer comes as fractions of the picture: x 0.5 on a width of 800 gives 400, and the
    // square spans 393 to 407.
    const at = { x: pointer.x * pixels.width, y: pointer.y * pixels.height }
    pixels.fill(colors.pointer, { x: at.x - 7, y: at.y - 7, width: 14, height: 14 })
  }
}

/**
 * Fills the whole box and then its inside with paper, which leaves an edge of 2 pixels. This wipes
 * what was there, so a value has to be drawn afterwards.
 */
function frame(pixels: Pixels, box: { x: number; y: number; width: number; height: number }, color: Color) {
  const { x, y, width, height } = box
  pixels.fill(color, box)
  pixels.fill(colors.paper, { x: x + 2, y: y + 2, width: width - 4, height: height - 4 })
}

/** As much of the end as there is room for. */
function tail(text: string, width: number) {
  let letters = [...text]
  while (widthOf(letters.join('')) * size > width) letters = letters.slice(1)
  return letters.join('')
}
