/*
 * Paints a sketch onto a 2D canvas and turns it into a PNG in base64. White paper comes first and
 * then the shapes in their order, so later ones cover earlier ones. Text is broken at its newlines
 * and nowhere else, so whoever wants long lines to fit must pass a document that is already
 * wrapped.
 */
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { sketchFont, sketchLineHeight } from '../text/sketchFont.ts'
import type {
  Point,
  SketchDocument,
  SketchFigure,
  SketchShape,
  SketchStroke,
  SketchText,
} from './sketchDocument.ts'

type Pen = CanvasRenderingContext2D

const paper = '#ffffff'
/** How far the sides of an arrow's head stand off its line. */
const headAngle = Math.PI / 7

/** Paints the whole drawing, and if wanted one more shape on top. */
export function renderSketch(pen: Pen, { width, height, shapes }: SketchDocument, extra?: SketchShape) {
  pen.fillStyle = paper
  pen.fillRect(0, 0, width, height)
  for (const shape of shapes) paintSketchShape(pen, shape)
  if (extra) paintSketchShape(pen, extra)
}

export function paintSketchShape(pen: Pen, shape: SketchShape) {
  pen.save()
  // An eraser paints in the paper's white and its own color is ignored, so it works only on a
  // ground of that same white.
  pen.strokeStyle = pen.fillStyle = shape.kind === 'eraser' ? paper : shape.color
  pen.lineCap = pen.lineJoin = 'round'
  if (shape.kind === 'text') paintText(pen, shape)
  else {
    pen.lineWidth = shape.width
    if ('points' in shape) paintStroke(pen, shape)
    else paintFigure(pen, shape)
  }
  pen.restore()
}

function paintText(pen: Pen, { x, y, text, size }: SketchText) {
  pen.font = sketchFont(size)
  pen.textBaseline = 'top'
  for (const [at, line] of text.split('\n').entries()) {
    pen.fillText(line, x, y + at * size * sketchLineHeight)
  }
}

function paintStroke(pen: Pen, { points, width }: SketchStroke) {
  const [first, ...rest] = points
  if (!first) return
  pen.beginPath()
  // A path of one point has no length and would leave no mark, so a tap becomes a dot as wide as
  // the stroke.
  if (rest.length === 0) {
    pen.arc(first.x, first.y, width / 2, 0, 2 * Math.PI)
    return pen.fill()
  }
  pen.moveTo(first.x, first.y)
  for (const { x, y } of rest) pen.lineTo(x, y)
  pen.stroke()
}

function paintFigure(pen: Pen, { kind, x, y, x2, y2, width }: SketchFigure) {
  // The corners may come in any order: from (50, 80) to (10, 20) gives a box at (10, 20), 40 wide
  // and 60 high.
  if (kind === 'rect')
    return pen.strokeRect(Math.min(x, x2), Math.min(y, y2), Math.abs(x2 - x), Math.abs(y2 - y))
  pen.beginPath()
  if (kind === 'arrow') {
    pen.moveTo(x, y)
    pen.lineTo(x2, y2)
    pen.stroke()
    // The head grows with the line but not below 14 px: a width of 4 gives 16, a width of 2 gives
    // 14.
    return paintHead(pen, { x: x2, y: y2 }, Math.atan2(y2 - y, x2 - x), Math.max(14, width * 4))
  }
  // An ellipse without width or height, as after a tap that never moved, leaves no mark.
  if (x === x2 || y === y2) return
  pen.ellipse((x + x2) / 2, (y + y2) / 2, Math.abs(x2 - x) / 2, Math.abs(y2 - y) / 2, 0, 0, 2 * Math.PI)
  pen.stroke()
}

function paintHead(pen: Pen, tip: Point, direction: number, length: number) {
  pen.beginPath()
  pen.moveTo(tip.x, tip.y)
  for (const angle of [direction - headAngle, direction + headAngle]) {
    // For an arrow to the right with a head of 16, the two corners lie about 14.4 px behind the
    // tip and 6.9 px above and below the line.
    pen.lineTo(tip.x - length * Math.cos(angle), tip.y - length * Math.sin(angle))
  }
  pen.fill()
}

const pngStart = 'data:image/png;base64,'
/** Anything shorter is no picture. */
const shortestPng = 30

/** The drawing as a picture of its own size. */
export function exportSketch(canvas: HTMLCanvasElement, doc: SketchDocument): ImagePayload {
  Object.assign(canvas, { width: doc.width, height: doc.height })
  const pen = canvas.getContext('2d')
  if (pen) renderSketch(pen, doc)
  const url = pen ? canvas.toDataURL('image/png') : ''
  // A canvas that can't be encoded gives a short "data:," instead of a PNG, which the first check
  // catches.
  if (!url.startsWith(pngStart) || url.length < shortestPng) throw new Error('无法导出画布')
  return { mediaType: 'image/png', dataBase64: url.slice(pngStart.length) }
}
