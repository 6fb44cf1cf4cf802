/*
 * Lets a real textarea take the keyboard's input for text that the canvas paints. Each change goes
 * to the pad as the whole value, and the field renders back what the pad then reports. The same
 * text gives the caret its place, as percentages of the paper. Focusing the field is left to
 * whoever shares its ref; here it is only blurred when writing ends.
 */
import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { getKeyboardState } from '#ui/keyboard.ts'
import { useStore } from '#ui/useStore.ts'
import type { Point } from '../document/sketchDocument.ts'
import { typedText } from '../pad/padView.ts'
import type { SketchPad } from '../pad/SketchPad.ts'
import { placeOn } from './placeOn.ts'
import styles from './SketchPaper.module.css'

interface Props {
  pad: SketchPad
  field: RefObject<HTMLTextAreaElement | null>
}

/** The caret can't go anywhere, for nobody would see it there. */
const caretKeys = new Set([
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'End',
  'Home',
  'PageDown',
  'PageUp',
])

/**
 * During composition these keys belong to the input method, so they are let through.
 */
const stayAtEnd = (event: KeyboardEvent) => {
  if (!isComposingKey(event.nativeEvent) && caretKeys.has(event.key)) event.preventDefault()
}

/** A little off the last letter, and as high as letters are. */
const caretBar = ({ x, y }: Point, size: number) => ({
  x: x + Math.max(2, 0.06 * size),
  y: y + 0.1 * size,
  width: 0,
  height: 0.92 * size,
})

/** Takes what is typed on the paper, which shows it itself. Nobody sees the field, only its caret. */
export function PadField({ pad, field }: Props) {
  const tr = useTr()
  const caret = useRef<HTMLSpanElement>(null)
  const view = useStore(pad)
  const text = typedText(view)
  const isTyping = text !== undefined
  // Runs when writing starts or stops, not at each letter.
  useLayoutEffect(() => {
    if (isTyping) field.current!.setSelectionRange(text.text.length, text.text.length)
    else field.current!.blur()
  }, [isTyping])
  // Has no dependency list on purpose: the caret may have moved with any render, and must stay
  // above an open keyboard.
  useLayoutEffect(() => {
    if (getKeyboardState().open) caret.current?.scrollIntoView({ block: 'nearest' })
  })

  const place = text && placeOn(view.document, caretBar(pad.caretOf(text), text.size))
  return (
    <>
      <textarea
        ref={field}
        className={styles.field}
        style={place}
        aria-label={tr('输入文字')}
        tabIndex={isTyping ? 0 : -1}
        value={text?.text ?? ''}
        onChange={(event) => pad.type(event.target.value)}
        onKeyDown={stayAtEnd}
        onBlur={({ currentTarget, relatedTarget }) => {
          const isWithin = currentTarget.closest('[role="dialog"]')!.contains(relatedTarget)
          if (!isWithin) pad.endTyping()
        }}
      />
      {place && <span ref={caret} className={styles.caret} style={place} />}
    </>
  )
}
