import { emptySketch, type SketchDocument, type SketchShape } from './sketchDocument.ts'

const mostShapes = 300
const mostSteps = 400
export const sketchStrokeMaxPoints = 6000
/** In UTF-16 units. */
export const sketchTextMaxChars = 2000

const isTooLarge = (shape: SketchShape) =>
  'points' in shape
    ? shape.points.length > sketchStrokeMaxPoints
    : shape.kind === 'text' && shape.text.length > sketchTextMaxChars

/** The steps of a drawing, and where its user stands among them. */
export class SketchHistory {
  #documents: readonly SketchDocument[]
  #index = 0

  constructor(first: SketchDocument = emptySketch) {
    this.#documents = [first]
  }

  get current() {
    return this.#documents[this.#index]!
  }

  get canUndo() {
    return this.#index > 0
  }

  get canRedo() {
    return this.#index < this.#documents.length - 1
  }

  /** Makes it the newest step; it fails for more than a sketch can hold. */
  commit(doc: SketchDocument) {
    if (this.#index >= mostSteps || doc.shapes.length > mostShapes || doc.shapes.some(isTooLarge)) {
      throw new Error('画布内容已达上限，请先保存图片')
    }
    this.#documents = [...this.#documents.slice(0, this.#index + 1), doc]
    this.#index++
  }

  undo() {
    if (this.canUndo) this.#index--
  }

  redo() {
    if (this.canRedo) this.#index++
  }
}
