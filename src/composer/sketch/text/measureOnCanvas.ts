import { estimateSketchTextWidth, type MeasureText } from './sketchFont.ts'

let pen: CanvasRenderingContext2D | null | undefined

/** Measures with a canvas that is there for nothing else. */
export const measureOnCanvas: MeasureText = (text, font) => {
  pen ??= document.createElement('canvas').getContext('2d')
  if (!pen) return estimateSketchTextWidth(text, font)
  pen.font = font
  return pen.measureText(text).width
}
