export interface Point {
  x: number
  y: number
}

export interface SketchStroke {
  kind: 'pen' | 'eraser'
  color: string
  width: number
  points: readonly Point[]
}

/** Spanned by two points, whichever lies where. */
export interface SketchFigure {
  kind: 'rect' | 'ellipse' | 'arrow'
  color: string
  width: number
  x: number
  y: number
  x2: number
  y2: number
}

export interface SketchText {
  kind: 'text'
  color: string
  /** Its top left corner. */
  x: number
  y: number
  /** As it was typed: lines that are too long are broken when it is drawn. */
  text: string
  size: number
}

export type SketchShape = SketchStroke | SketchFigure | SketchText

export interface SketchSize {
  width: number
  height: number
}

/** A drawing, in px of its own whatever the screen. The last shape lies on top. */
export interface SketchDocument extends SketchSize {
  shapes: readonly SketchShape[]
  /** What it was before its format was changed, until something else is. */
  resizeSource?: SketchDocument
}

export const sketchCanvasPresets = [
  { id: 'landscape', label: '横屏', width: 1280, height: 720 },
  { id: 'portrait', label: '竖屏', width: 720, height: 1280 },
  { id: 'square', label: '方形 1:1', width: 1024, height: 1024 },
] as const

type SketchFormat = (typeof sketchCanvasPresets)[number]['id']

export const emptySketch: SketchDocument = { width: 1280, height: 720, shapes: [] }

export function formatOf({ width, height }: SketchSize): SketchFormat {
  if (width === height) return 'square'
  return width > height ? 'landscape' : 'portrait'
}

/** Replaces a shape, or takes it out when there is no other. */
export const replaceSketchShape = (
  { width, height, shapes }: SketchDocument,
  index: number,
  shape?: SketchShape,
): SketchDocument => ({
  width,
  height,
  shapes: shapes.flatMap((other, at) => (at === index ? (shape ?? []) : other)),
})

export const addSketchShape = (
  { width, height, shapes }: SketchDocument,
  shape: SketchShape,
): SketchDocument => ({ width, height, shapes: [...shapes, shape] })

/** Fits the drawing into another format. Going back and forth brings back what was there at first. */
export function resizeSketch(doc: SketchDocument, { width, height }: SketchSize): SketchDocument {
  const source = doc.resizeSource ?? doc
  const scale = Math.min(width / source.width, height / source.height)
  const left = (width - source.width * scale) / 2
  const top = (height - source.height * scale) / 2
  const moved = ({ x, y }: Point) => ({ x: left + x * scale, y: top + y * scale })
  const resized = (shape: SketchShape): SketchShape => {
    if ('points' in shape) return { ...shape, width: shape.width * scale, points: shape.points.map(moved) }
    if (shape.kind === 'text') return { ...shape, ...moved(shape), size: shape.size * scale }
    const end = moved({ x: shape.x2, y: shape.y2 })
    return { ...shape, ...moved(shape), x2: end.x, y2: end.y, width: shape.width * scale }
  }
  return { width, height, shapes: source.shapes.map(resized), resizeSource: source }
}
