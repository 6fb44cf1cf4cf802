/*
 * Draws the field for the cell being written in and hands what is typed to editing, which holds
 * the text and gives it back through useStore. Keys, changes and the loss of focus decide whether
 * the text is dropped, finished, left or kept. In a number cell Enter ends the writing, while in
 * other cells it breaks the line.
 */
import { type ChangeEvent, type KeyboardEvent, useRef } from 'react'
import { isLineBreak } from '#composer/useLineBreak.ts'
import { isIos } from '#platform/native.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { isFieldLeft } from '#ui/isFieldLeft.ts'
import { useStore } from '#ui/useStore.ts'
import { useFocusMeanwhile } from '../shared/useFocusMeanwhile.ts'
import styles from './CellOverlays.module.css'
import { tableCellText } from './cellTexts.ts'
import type { Box, GridLayout } from './gridLayout.ts'
import { type BusyWith, findCell, type TableEditing } from './TableEditing.ts'

interface Props {
  editing: TableEditing
  busy: BusyWith<'text'>
  box: Box
  layout: GridLayout
}

/** Lies over its cell, so that rows can be sorted anew and go out of sight while somebody writes. */
export function CellEditor({ box, busy, editing, layout }: Props) {
  const place = useRef<HTMLDivElement>(null)
  const found = findCell(layout, busy.cell)
  const typed = useStore(editing, (view) => view.typed)
  // An emptied field stays empty, since ?? lets '' through. Until something is typed the cell's
  // own text stands there, or busy.before if the cell can't be found any more.
  const text = typed ?? (found ? tableCellText(found.row, found.column) : busy.before)
  const isNumber = found?.column.type === 'number'
  useFocusMeanwhile(place, true)
  const pressed = (event: KeyboardEvent) => {
    // While an input method composes, Enter and Escape belong to it and must neither finish nor
    // drop the text.
    if (isComposingKey(event.nativeEvent)) return
    if (event.key === 'Escape') editing.drop()
    else if (event.key === 'Enter' && isNumber) editing.finish()
    else return
    event.preventDefault()
  }
  const changed = ({ nativeEvent, target: { value } }: ChangeEvent<HTMLTextAreaElement>) => {
    if (!isNumber) return editing.type(value)
    // The keyboards of Android send no Enter key. Pasted cells stay apart.
    const isEnter = isLineBreak(nativeEvent as InputEvent)
    // Enter turns "12\n" into "12", while a pasted "12\n34" becomes "12 34". As finish is given no
    // text, type has to come first.
    editing.type(value.replace(/\n/g, isEnter ? '' : ' '))
    if (isEnter) editing.finish()
  }
  return (
    <div
      ref={place}
      className={styles.editor}
      style={{ left: box.left, top: box.top, minWidth: box.width, minHeight: box.height }}
    >
      <span aria-hidden="true" className={styles.measure}>
        {`${text}\u200b`}
      </span>
      <textarea
        rows={1}
        className={styles.field}
        aria-label={found?.column.name}
        value={text}
        // The number pad of iPhones has no minus.
        inputMode={isNumber && !isIos ? 'decimal' : undefined}
        enterKeyHint={isNumber ? 'done' : 'enter'}
        onChange={changed}
        onKeyDown={pressed}
        onBlur={(event) => (isFieldLeft(event) ? editing.leave() : editing.keepText())}
      />
    </div>
  )
}
