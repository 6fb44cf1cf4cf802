/*
 * Shows a finished picture in a dialog and scales it by its width alone. One zoom value is changed
 * by the buttons in fixed steps and by a pinch in proportion to the distance of two fingers, and
 * both pass through the clamp of zoomRange. The picture's object URL belongs to the figure that
 * opened the dialog, which releases it, so nothing is released here.
 */
import { type TouchEvent, useRef, useState } from 'react'
import { IconButton } from '#ui/kit/IconButton.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import type { DiagramLabels } from './DiagramFigure.tsx'
import styles from './diagram.module.css'
import type { RenderedDiagram } from './renderDiagram.ts'
import { distance, fittingZoom, zoomRange, zoomStep } from './zoom.ts'

interface Props {
  picture: RenderedDiagram
  labels: DiagramLabels
  close: Close
}

/** The bar above the picture and the margin around it. */
const barHeight = 52
const margin = 16

/**
 * A window of 1032 × 800 leaves 1000 × 716; a picture of 2000 × 500 then starts at zoom 0.5, as
 * its width is what limits it.
 */
const roomOnScreen = () => ({
  width: window.innerWidth - 2 * margin,
  height: window.innerHeight - barHeight - 2 * margin,
})

/** A diagram on the whole screen, to be zoomed with buttons or two fingers. */
export function DiagramDialog({ picture, labels, close }: Props) {
  const pinch = useRef<{ distance: number; zoom: number }>(undefined)
  // Measured once on opening: a window that is resized later changes neither the zoom nor its
  // limits.
  const [fitting] = useState(() => fittingZoom(picture, roomOnScreen()))
  const [zoom, setZoom] = useState(fitting)
  const { clamp, canShrink, canGrow } = zoomRange(fitting)
  // Builds on the current value, so that quick clicks add up; from 2.9 a step of 0.25 ends at the
  // upper limit of 3.
  const change = (by: number) => setZoom((current) => clamp(current + by))

  const startPinch = ({ touches }: TouchEvent) => {
    // Remembers the zoom at which the fingers came down, the base for all moves of this pinch.
    if (touches.length === 2) pinch.current = { distance: distance(touches[0]!, touches[1]!), zoom }
  }
  const movePinch = ({ touches }: TouchEvent) => {
    const start = pinch.current
    if (!start || touches.length !== 2) return
    // Reckoned from the start of the pinch and not from the last move, so errors don't pile up:
    // fingers that go from 100 to 150 pixels apart turn zoom 1 into 1.5.
    setZoom(clamp((start.zoom * distance(touches[0]!, touches[1]!)) / start.distance))
  }
  const endPinch = () => {
    // Lifting one finger ends the pinch; the next one begins with a new distance and the zoom
    // reached so far.
    pinch.current = undefined
  }

  return (
    <OverDialog label={labels.diagram} close={close}>
      <div className={styles.dialog}>
        <header className={styles.bar}>
          <h2>{labels.diagram}</h2>
          <IconButton
            icon="minus"
            label={`${labels.zoom} −`}
            disabled={!canShrink(zoom)}
            onClick={() => change(-zoomStep)}
          />
          <output className={styles.zoom}>{Math.round(zoom * 100)}%</output>
          <IconButton
            icon="plus"
            label={`${labels.zoom} +`}
            disabled={!canGrow(zoom)}
            onClick={() => change(zoomStep)}
          />
          <IconButton icon="close" label={labels.close} onClick={close} />
        </header>
        <section
          className={styles.canvas}
          aria-label={labels.diagram}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls
          tabIndex={0}
          onTouchStart={startPinch}
          onTouchMove={movePinch}
          onTouchEnd={endPinch}
          onTouchCancel={endPinch}
        >
          {/* biome-ignore lint/plugin: the app itself has drawn it, and knows its size */}
          <img
            src={picture.url}
            width={Math.ceil(picture.width * zoom)}
            alt={labels.diagram}
            draggable={false}
          />
        </section>
      </div>
    </OverDialog>
  )
}
