/*
 * Shows a word picked in a chat message over its thread: the marked boxes, the buttons and two
 * movable ends, drawn from the store of one WordSelection. Drags and slides go to that object,
 * which checks them, and its change renders the new places and text. Back, Escape, a press
 * outside, an action of the bar and a message that no longer fits its source lead to the caller's
 * onClose, and the caller then takes the overlay away.
 */
import { type PointerEvent, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '../composingKey.ts'
import { capturePointer } from '../gestures/capturePointer.ts'
import { useBackHandler } from '../layers/back.ts'
import { useStore } from '../useStore.ts'
import { copySelectedText } from './copySelectedText.ts'
import { isResultText, quoteLimitIm, quoteProblem } from './limits.ts'
import { OverThread } from './OverThread.tsx'
import { type SelectionAction, SelectionBar } from './SelectionBar.tsx'
import styles from './selection.module.css'
import { type Handle, WordSelection, type WordSelectionSource } from './WordSelection.ts'

interface Props {
  source: WordSelectionSource
  thread: RefObject<HTMLElement | null>
  onClose: () => void
  onQuote: (body: HTMLElement, text: string) => void
  /** Where a text can become a result of the group. */
  onAddResult?: (body: HTMLElement, text: string) => void
}

/** A word picked out of a chat message, with ends to move and the same buttons as a selection. */
export function WordSelectionOverlay({ source, thread, onAddResult, onClose, onQuote }: Props) {
  const overlay = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(onClose)
  // Built once for each mount, so a later source or thread has no effect, and the thread must
  // already be in its ref. The closing goes through the effect event to reach the latest onClose.
  const [words] = useState(
    () => new WordSelection(source, thread.current!, onAddResult !== undefined, () => close()),
  )
  const { boxes, handles, place, text } = useStore(words)
  useBackHandler(() => {
    onClose()
    return true
  })
  useEffect(() => {
    const ended = new AbortController()
    // Capturing on the document hears the event before a handler deeper in the page can stop it.
    const ahead = { capture: true, signal: ended.signal }
    const isInside = ({ target }: Event) => target instanceof Node && overlay.current?.contains(target)
    document.addEventListener('pointerdown', (event) => void (isInside(event) || close()), ahead)
    document.addEventListener(
      'keydown',
      (event) => void (event.key === 'Escape' && !isComposingKey(event) && close()),
      ahead,
    )
    return () => ended.abort()
  }, [])

  // Reads the text afresh and acts only if it is still the one shown, so a message changed
  // meanwhile is neither quoted nor copied. The overlay closes in either case.
  const act = (action: SelectionAction) => {
    const now = words.isValid() ? words.read() : ''
    if (now && now === text) {
      if (action === 'result' && isResultText(now)) onAddResult?.(source.body, now)
      if (action === 'quote' && !quoteProblem(now, quoteLimitIm)) onQuote(source.body, now)
      if (action === 'copy') void copySelectedText(now)
    }
    onClose()
  }
  /** The ends lie over the text that is looked for. */
  const seek = (end: Handle['end'], x: number, y: number) => {
    const { dataset } = overlay.current!
    // Set and deleted within one synchronous call, so the mark exists just while dragTo looks for
    // the caret.
    dataset.seeking = ''
    words.dragTo(end, x, y)
    delete dataset.seeking
  }
  return (
    <OverThread ref={overlay} thread={source.body} data-selected-text={text}>
      {boxes.map((box) => (
        <span key={box.top} className={styles.picked} style={box} />
      ))}
      {place && (
        <SelectionBar
          place={place}
          text={text}
          problem={quoteProblem(text, quoteLimitIm)}
          takesResult={onAddResult && isResultText(text)}
          onAction={act}
        />
      )}
      {handles.map((handle) => (
        <HandleView
          key={handle.end}
          handle={handle}
          text={text}
          onDrag={(x, y) => seek(handle.end, x, y)}
          onSlide={(value) => words.slideTo(handle.end, value)}
        />
      ))}
    </OverThread>
  )
}

interface HandleProps {
  handle: Handle
  text: string
  onDrag: (x: number, y: number) => void
  onSlide: (value: number) => void
}

function HandleView({ handle, text, onDrag, onSlide }: HandleProps) {
  const tr = useTr()
  const { end, line, max, min, value, x, y } = handle
  /** How far the finger is from the middle of the line. */
  const held = useRef<{ dx: number; dy: number }>(undefined)
  return (
    <span
      className={styles.handle}
      style={{ left: x, top: y, '--line': `${line}px` } as React.CSSProperties}
      onPointerDown={(event: PointerEvent) => {
        event.preventDefault()
        capturePointer(event)
        held.current = { dx: x - event.clientX, dy: y - line / 2 - event.clientY }
      }}
      onPointerMove={({ clientX, clientY }) => {
        if (held.current) onDrag(clientX + held.current.dx, clientY + held.current.dy)
      }}
      onLostPointerCapture={() => {
        // A release and a cancelled touch both end the capture, so one handler ends the drag.
        held.current = undefined
      }}
    >
      <input
        type="range"
        aria-label={tr(end === 'start' ? '调整选区起点' : '调整选区终点')}
        aria-valuetext={text}
        min={min}
        max={max}
        value={value}
        onChange={(event) => onSlide(event.target.valueAsNumber)}
      />
    </span>
  )
}
