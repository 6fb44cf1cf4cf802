import {
  addSketchShape,
  type Point,
  replaceSketchShape,
  type SketchDocument,
  type SketchText,
} from '../document/sketchDocument.ts'
import type { SketchTool } from './sketchTools.ts'

/** A text that is being written. */
export interface Typing {
  /** Its place among the shapes; -1 for a new one. */
  index: number
  x: number
  y: number
  value: string
}

/** What a finger is doing. */
export type Gesture =
  | { kind: 'draw'; pointer: number }
  /** Touched the paper where no text is. */
  | { kind: 'write'; pointer: number; at: Point }
  | {
      kind: 'move'
      pointer: number
      index: number
      start: Point
      /** The text as it was, and as it is shown now. */
      from: SketchText
      now: SketchText
      hasMoved: boolean
      editsOnTap: boolean
    }
  | { kind: 'resize'; pointer: number; index: number; from: SketchText; now: SketchText; reach: number }

export interface PadView {
  document: SketchDocument
  canUndo: boolean
  canRedo: boolean
  tool: SketchTool
  color: string
  /** Of strokes. */
  width: number
  /** Of letters. */
  size: number
  typing?: Typing
  /** The place of the chosen text among the shapes. */
  selected?: number
  gesture?: Gesture
  /** The picture is being handed over. */
  busy: boolean
  error?: string
}

export const typedText = ({ typing, color, size }: PadView): SketchText | undefined =>
  typing && { kind: 'text', color, size, x: typing.x, y: typing.y, text: typing.value }

/** The drawing as it is seen, without a stroke that goes on. */
export function shownSketch(view: PadView): SketchDocument {
  const { document, gesture, typing } = view
  if (gesture && 'now' in gesture) return replaceSketchShape(document, gesture.index, gesture.now)
  if (!typing) return document
  const text = typing.value.trim() ? typedText(view) : undefined
  if (typing.index >= 0) return replaceSketchShape(document, typing.index, text)
  return text ? addSketchShape(document, text) : document
}

export const hasContent = ({ document, typing }: PadView) =>
  document.shapes.length > 0 || Boolean(typing?.value.trim())

/** The chosen text as it is seen. */
export function selectedText({ document, selected, gesture }: PadView): SketchText | undefined {
  if (selected === undefined) return undefined
  if (gesture && 'now' in gesture) return gesture.now
  const shape = document.shapes[selected]
  return shape?.kind === 'text' ? shape : undefined
}
