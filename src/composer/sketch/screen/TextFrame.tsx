/*
 * Draws the frame of the chosen text from the box that the pad works out, with a button to delete
 * it and a handle to resize it. Only the press is handled here; the moves and the release bubble
 * up to the sheet. The button is gone during any gesture, and the size in px shows only while
 * resizing.
 */
import type { PointerEvent } from 'react'
import { useTr } from '#i18n/locale.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Point, SketchText } from '../document/sketchDocument.ts'
import type { SketchPad } from '../pad/SketchPad.ts'
import { formatPx } from '../text/sketchFont.ts'
import { placeOn } from './placeOn.ts'
import styles from './SketchPaper.module.css'

interface Props {
  pad: SketchPad
  text: SketchText
  /**
   * Comes from the sheet, so the handle reports in the same document units as the canvas.
   */
  pointOf: (event: PointerEvent) => Point
}

/** Around the chosen text: it can be taken away, and dragged larger by its corner. */
export function TextFrame({ pad, text, pointOf }: Props) {
  const tr = useTr()
  const { document: doc, gesture } = useStore(pad)
  const isResizing = gesture?.kind === 'resize'
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    capturePointer(event)
    pad.pressHandle(event.pointerId, pointOf(event))
  }
  return (
    <div className={styles.frame} style={placeOn(doc, pad.boxOf(text))}>
      {!gesture && (
        <button
          type="button"
          className={styles.delete}
          data-once
          aria-label={tr('删除')}
          onClick={pad.deleteSelected}
        >
          <Icon name="close" size={10} full />
        </button>
      )}
      <button type="button" className={styles.handle} aria-label={tr('拖动调整字号')} onPointerDown={press} />
      {isResizing && <span className={styles.size}>{formatPx(text.size)}</span>}
    </div>
  )
}
