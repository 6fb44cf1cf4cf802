/*
 * Shows a text as chips in a dialog and hands the chosen words, joined, to `onCopy`. A press on a
 * chip captures the pointer for the area around the chips, whose moves then stretch the choice to
 * the chip under the finger. Near an edge a frame loop scrolls the area and goes on choosing, even
 * while the finger rests. `finger` and `frame` are refs because the loop needs their latest values
 * and no drawing depends on them.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { capturePointer } from '../gestures/capturePointer.ts'
import { edgeScrollStep } from '../gestures/edgeScrollStep.ts'
import { Button } from '../kit/Button.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { useDialog } from '../layers/useDialog.ts'
import { useStore } from '../useStore.ts'
import { ChipSelection } from './ChipSelection.ts'
import styles from './TextChipSelector.module.css'

interface Props {
  text: string
  onCopy: (text: string) => void
  onClose: () => void
}

/**
 * A captured pointer reports the area as its target, so the chip is looked up by its position. The
 * number is the place among all segments, gaps included, as ChipSelection counts them.
 */
const chipAt = (x: number, y: number) => {
  const chip = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-chip]')
  return chip && Number(chip.dataset.chip)
}

/** A message in single words, to pick some of them by tapping or by going over them. */
export function TextChipSelector({ text, onCopy, onClose }: Props) {
  const tr = useTr()
  const page = useRef<HTMLDivElement>(null)
  const area = useRef<HTMLDivElement>(null)
  const finger = useRef({ x: 0, y: 0 })
  const frame = useRef(0)
  // Created once, so that what is chosen outlasts each redraw.
  const [chips] = useState(() => new ChipSelection(text))
  const { selected } = useStore(chips)
  useDialog(page, onClose)
  useEffect(() => () => cancelAnimationFrame(frame.current), [])

  const reach = () => {
    const at = chipAt(finger.current.x, finger.current.y)
    // Chip 0 is a real one, so a plain truth test won't do. Between chips the choice stays as it
    // is.
    if (at !== undefined && at !== null) chips.dragTo(at)
  }
  const scroll = () => {
    // Zero means that no frame is waiting, which lets the next move start the loop again.
    frame.current = 0
    const list = area.current
    if (!list || !chips.isDragging) return
    const { bottom, top } = list.getBoundingClientRect()
    const step = edgeScrollStep(finger.current.y, top, bottom)
    // Away from the edges the loop ends here.
    if (!step) return
    const before = list.scrollTop
    list.scrollTop += step
    // New chips have moved under a resting finger. At the end of the list nothing moves, and the
    // choice needs no update.
    if (list.scrollTop !== before) reach()
    frame.current = requestAnimationFrame(scroll)
  }
  const move = ({ clientX: x, clientY: y }: PointerEvent) => {
    // A mouse that passes over without a press changes nothing.
    if (!chips.isDragging) return
    finger.current = { x, y }
    reach()
    // Frame ids are never zero, so several moves before the next frame share one request and don't
    // start a second loop.
    frame.current ||= requestAnimationFrame(scroll)
  }

  return (
    <div
      ref={page}
      role="dialog"
      aria-modal="true"
      aria-label={tr('大爆炸')}
      tabIndex={-1}
      className={styles.page}
    >
      <header className={styles.head}>
        <IconButton icon="close" label={tr('关闭')} onClick={onClose} />
        <h2>{tr('大爆炸')}</h2>
        <Button kind="text" onClick={chips.toggleAll}>
          {tr(chips.isAll(selected) ? '清空' : '全选')}
        </Button>
      </header>
      <div
        ref={area}
        className={styles.chips}
        onPointerMove={move}
        onPointerUp={chips.release}
        onPointerCancel={chips.release}
      >
        {chips.segments.map(({ index, isWord, text: part }, at) =>
          isWord ? (
            <button
              key={index}
              type="button"
              data-chip={at}
              aria-pressed={selected.has(at)}
              className={styles.chip}
              onPointerDown={(event) => {
                // A second finger or another mouse button must not replace the drag that is under
                // way.
                if (!event.isPrimary || event.button !== 0) return
                event.preventDefault()
                // The area has the release handlers, so it must receive the end of the press
                // wherever the finger goes.
                capturePointer(event, area.current!)
                // The first chip sets the direction: starting on an unchosen one adds words, on a
                // chosen one removes them.
                chips.press(at)
              }}
              onClick={({ detail }) => {
                // A finger has pressed it already.
                if (detail > 0) return
                // A click from the keyboard has a detail of 0 and no press before it, so press and
                // release together toggle this one chip.
                chips.press(at)
                chips.release()
              }}
            >
              {part}
            </button>
          ) : (
            <span key={index} className={styles.gap}>
              {part}
            </span>
          ),
        )}
      </div>
      <footer className={styles.foot}>
        <span>{selected.size > 0 ? `${tr('已选')} ${selected.size}` : tr('点按或拖过芯片来选择')}</span>
        <Button kind="primary" disabled={selected.size === 0} onClick={() => onCopy(chips.text())}>
          {tr('复制')}
        </Button>
      </footer>
    </div>
  )
}
