/*
 * Keeps two canvases in step with the pad, so that a growing stroke needs no repaint of all the
 * shapes beneath it.
 */
import { useLayoutEffect, useRef } from 'react'
import { paintSketchShape, renderSketch } from '../document/renderSketch.ts'
import type { SketchSize } from '../document/sketchDocument.ts'
import type { PadView } from '../pad/padView.ts'
import type { SketchPad } from '../pad/SketchPad.ts'

/** Paints a pad whenever it changes, once a frame. What is being drawn has a canvas of its own above the rest. */
export function usePaintedSketch(pad: SketchPad) {
  const drawing = useRef<HTMLCanvasElement>(null)
  const stroke = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    let frame = 0
    let painted: PadView | undefined
    const paint = () => {
      frame = 0
      const view = pad.snapshot()
      // Compared by identity: when only the stroke has changed, the view is the same object and
      // the drawing is left as it is.
      if (view !== painted) {
        const { shown } = pad
        renderSketch(fitCanvas(drawing.current!, shown), shown)
        painted = view
      }
      const above = fitCanvas(stroke.current!, view.document)
      above.clearRect(0, 0, view.document.width, view.document.height)
      if (pad.stroke) paintSketchShape(above, pad.stroke)
    }
    const paintSoon = () => {
      // Notices that come before the next frame share it; paint sets this back to 0 to allow
      // another.
      frame ||= requestAnimationFrame(paint)
    }
    paint()
    const stops = [pad.subscribe(paintSoon), pad.onStroke(paintSoon)]
    return () => {
      cancelAnimationFrame(frame)
      for (const stop of stops) stop()
    }
  }, [pad])
  return { drawing, stroke }
}

/**
 * Setting a canvas's size wipes it, even to the same value, so it is set only when it differs.
 */
function fitCanvas(canvas: HTMLCanvasElement, { width, height }: SketchSize) {
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  return canvas.getContext('2d')!
}
