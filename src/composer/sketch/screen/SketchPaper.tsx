/*
 * Turns fingers on the sheet into calls on the pad, and lays the canvases, the text field and the
 * frames over one another. A press starts on the drawing canvas or on the frame's handle, but
 * moves, releases and losses are heard on the sheet around both, so one set of handlers serves
 * drawing, moving and resizing. Positions reach the pad in units of the document, and overlays are
 * placed in percentages, so neither depends on how large the sheet is shown.
 */
import { type CSSProperties, type PointerEvent, type RefObject, useContext, useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { preventButtonFocusSteal } from '../../preventButtonFocusSteal.ts'
import { hasContent, selectedText, typedText } from '../pad/padView.ts'
import type { SketchPad } from '../pad/SketchPad.ts'
import { PadField } from './PadField.tsx'
import { placeOn } from './placeOn.ts'
import styles from './SketchPaper.module.css'
import { TextFrame } from './TextFrame.tsx'
import { usePaintedSketch } from './usePaintedSketch.ts'
import { useSteadyWidth } from './useSteadyWidth.ts'

interface Props {
  pad: SketchPad
  field: RefObject<HTMLTextAreaElement | null>
}

/** The sheet with everything on it, as large as fits. */
export function SketchPaper({ pad, field }: Props) {
  const tr = useTr()
  const sheet = useRef<HTMLDivElement>(null)
  const view = useStore(pad)
  const { document: doc, typing, busy } = view
  const width = useSteadyWidth(sheet)
  const { drawing, stroke } = usePaintedSketch(pad)
  const typed = typedText(view)
  const selected = selectedText(view)
  const isShown = useContext(PaneActiveContext)
  // A finger that is on the paper doesn't draw on out of sight.
  useEffect(() => {
    // The cleanup does the work: it runs when the pane goes out of sight or the component goes
    // away, and reads the gesture at that moment.
    if (!isShown) return
    return () => {
      const { gesture } = pad.snapshot()
      if (gesture) pad.lose(gesture.pointer)
    }
  }, [pad, isShown])

  // Goes from screen pixels to document units, and leaves the current zoom on the pad. The zoom
  // must be set first, as the division uses it: a document 1280 wide shown at 640 px has zoom 0.5,
  // so 100 px from the left edge becomes 200. A finger beyond the sheet is held at its edge.
  const pointOf = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
    const box = sheet.current!.getBoundingClientRect()
    pad.zoom = box.width / doc.width
    const within = (at: number, most: number) => Math.min(most, Math.max(0, at / pad.zoom))
    return { x: within(clientX - box.left, doc.width), y: within(clientY - box.top, doc.height) }
  }
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    capturePointer(event)
    pad.press(event.pointerId, pointOf(event))
  }
  // A hovering mouse or a second finger is ignored, for only the pointer that began the gesture
  // counts. The browser may merge several moves into one event; taking them apart keeps fast
  // strokes smooth. Where that list is missing or empty, the event itself is the one point.
  const move = ({ pointerId, nativeEvent }: PointerEvent) => {
    if (pad.snapshot().gesture?.pointer !== pointerId) return
    const between = nativeEvent.getCoalescedEvents?.() ?? []
    pad.move(pointerId, (between.length ? between : [nativeEvent]).map(pointOf))
  }
  const release = ({ pointerId }: PointerEvent) => {
    pad.release(pointerId)
    // Only here, within the tap, does a phone bring up its keyboard.
    if (pad.snapshot().typing) field.current!.focus({ preventScroll: true })
  }

  // The width is undefined while the keyboard is closed, and then the property is left out.
  const size = { '--ratio': doc.width / doc.height, '--width': width && `${width}px` } as CSSProperties
  return (
    <div className={styles.area}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: fingers that began on something in it */}
      <div
        ref={sheet}
        className={styles.sheet}
        style={size}
        onMouseDown={preventButtonFocusSteal}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={({ pointerId }) => pad.cancel(pointerId)}
        onLostPointerCapture={({ pointerId }) => pad.lose(pointerId)}
      >
        <canvas
          ref={drawing}
          role="img"
          aria-label={tr('草稿画布')}
          className={styles.drawing}
          data-tool={view.tool}
          onPointerDown={press}
        />
        <canvas ref={stroke} className={styles.stroke} />
        {!hasContent(view) && !typing && !view.gesture && (
          <p className={styles.hint}>{tr('在纸上画几笔，或点底部的 T 写字')}</p>
        )}
        <PadField pad={pad} field={field} />
        {typed && <div className={styles.frame} style={placeOn(doc, pad.boxOf(typed))} />}
        {selected && !busy && <TextFrame pad={pad} text={selected} pointOf={pointOf} />}
      </div>
    </div>
  )
}
