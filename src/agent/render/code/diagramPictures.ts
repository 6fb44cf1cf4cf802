import type { RenderedDiagram } from './renderDiagram.ts'

/** A stored message draws the streamed reply anew whose place it takes: until then its pictures are kept. */
const keptMs = 10_000

interface Drawing {
  name: string
  result: Promise<RenderedDiagram>
  picture?: RenderedDiagram
  /** How many show it. */
  figures: number
}

const drawings = new Map<string, Drawing>()

export const pictureOf = (name: string) => drawings.get(name)?.picture

/** A picture that is drawn once for all figures of this name. Each of them has to leave it in the end. */
export function takePicture(name: string, draw: () => Promise<RenderedDiagram>): Drawing {
  const drawing = drawings.get(name) ?? begin(name, draw())
  drawing.figures++
  return drawing
}

export function leavePicture(drawing: Drawing) {
  setTimeout(() => {
    drawing.figures--
    dropIfUnseen(drawing)
  }, keptMs)
}

function begin(name: string, result: Promise<RenderedDiagram>): Drawing {
  const drawing: Drawing = { name, result, figures: 0 }
  drawings.set(name, drawing)
  result.then(
    (picture) => {
      drawing.picture = picture
      dropIfUnseen(drawing)
    },
    () => forget(drawing),
  )
  return drawing
}

function dropIfUnseen(drawing: Drawing) {
  if (drawing.figures > 0 || !drawing.picture) return
  forget(drawing)
  URL.revokeObjectURL(drawing.picture.url)
}

function forget(drawing: Drawing) {
  if (drawings.get(drawing.name) === drawing) drawings.delete(drawing.name)
}
