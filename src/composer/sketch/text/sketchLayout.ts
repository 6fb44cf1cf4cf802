import { clamp } from '#shared/clamp.ts'
import type {
  Point,
  SketchDocument,
  SketchShape,
  SketchSize,
  SketchText,
} from '../document/sketchDocument.ts'
import { breakSketchLines } from './breakSketchLines.ts'
import { clampSketchFontSize, type MeasureText, sketchFont, sketchLineHeight } from './sketchFont.ts'

/** Stays free between a text and the edges of the paper. */
export const sketchTextMargin = 40

const sketchTextHeight = (text: string, size: number) => text.split('\n').length * size * sketchLineHeight

/** A text with the line breaks that the paper needs. */
export function wrapSketchText(shape: SketchText, paper: SketchSize, measure: MeasureText): SketchText {
  const room = Math.max(shape.size, paper.width - sketchTextMargin - shape.x)
  const lines = shape.text
    .split('\n')
    .flatMap((line) => breakSketchLines(line, sketchFont(shape.size), room, measure))
  return { ...shape, text: lines.join('\n') }
}

export const wrapSketchDocument = (doc: SketchDocument, measure: MeasureText): SketchDocument => ({
  ...doc,
  shapes: doc.shapes.map((shape) => (shape.kind === 'text' ? wrapSketchText(shape, doc, measure) : shape)),
})

/** The box around a text that is already wrapped, and the width of its last line. */
export function measureSketchText({ x, y, text, size }: SketchText, measure: MeasureText) {
  const widths = text.split('\n').map((line) => measure(line, sketchFont(size)))
  return { x, y, width: Math.max(...widths), height: sketchTextHeight(text, size), lastWidth: widths.at(-1)! }
}

/** Where the next letter of a wrapped text comes. */
export function sketchCaretBox(shape: SketchText, measure: MeasureText) {
  const { x, y, height, lastWidth } = measureSketchText(shape, measure)
  return { x: x + lastWidth, y: y + height - shape.size * sketchLineHeight, height: shape.size }
}

/** The place nearest to a point where the whole text is on the paper. */
export function placeSketchText(
  shape: SketchText,
  point: Point,
  paper: SketchSize,
  measure: MeasureText,
): Point {
  const x = clamp(point.x, sketchTextMargin, paper.width - sketchTextMargin - 2 * shape.size)
  const { text, size } = wrapSketchText({ ...shape, x }, paper, measure)
  const lowest = paper.height - sketchTextMargin - sketchTextHeight(text, size)
  return { x, y: clamp(point.y, sketchTextMargin, lowest) }
}

/** The largest font size at which the text is still on the paper; its own when even that is too large. */
export function fitSketchFontSize(shape: SketchText, paper: SketchSize, measure: MeasureText): number {
  const fits = (size: number) => {
    const { text } = wrapSketchText({ ...shape, size }, paper, measure)
    const isNarrow = size <= paper.width - sketchTextMargin - shape.x
    return isNarrow && shape.y + sketchTextHeight(text, size) <= paper.height - sketchTextMargin
  }
  if (!fits(shape.size)) return shape.size
  let [fitting, tooLarge] = [shape.size, clampSketchFontSize(Number.MAX_VALUE)]
  if (fits(tooLarge)) return tooLarge
  while (tooLarge - fitting > 1) {
    const middle = Math.floor((fitting + tooLarge) / 2)
    if (fits(middle)) fitting = middle
    else tooLarge = middle
  }
  return fitting
}

/** The topmost text at a point, give or take a few px; -1 where there is none. The texts come wrapped. */
export const hitTestSketchText = (
  shapes: readonly SketchShape[],
  point: Point,
  measure: MeasureText,
  slop = 4,
) =>
  shapes.findLastIndex((shape) => {
    if (shape.kind !== 'text') return false
    const { x, y, width, height } = measureSketchText(shape, measure)
    const isBeside = point.x < x - slop || point.x > x + width + slop
    return !isBeside && point.y >= y - slop && point.y <= y + height + slop
  })
