/*
 * Draws a cell's value by its column's type: a chip for a choice or a person, a paperclip with the
 * text where the value is an object, and otherwise the text itself, cut to a length that a cell
 * can show. An empty text draws nothing, whatever the type.
 */
import type { CSSProperties } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './CellContent.module.css'
import { cellValueOf, optionOf, readCellText, tableCellText } from './cellTexts.ts'
import type { CloudTableColumn, CloudTableRow } from './cloudTable.ts'

/** So much of a text is drawn: a cell shows a few lines at most. */
const mostLetters = 600

export function CellContent({ column, row }: { column: CloudTableColumn; row: CloudTableRow }) {
  const text = tableCellText(row, column)
  if (!text) return null
  if (column.type === 'select') {
    const option = optionOf(row, column)
    // A value that matches no option still shows as its plain text.
    return option ? <OptionChip label={option.label} color={option.color} /> : text
  }
  if (column.type === 'person') return <OptionChip label={readCellText(row, column)} />
  if (typeof cellValueOf(row, column) === 'object') {
    return (
      <span className={styles.file}>
        <Icon name="paperclip" size={14} full />
        <span className={styles.character}>{'📎 '}</span>
        <span className={styles.text}>{text}</span>
      </span>
    )
  }
  // Line breaks are looked for in the whole text, so one after the first 600 letters counts too.
  // With undefined the attribute is left out, where React would write false as "false".
  return (
    <span className={styles.text} data-lines={text.includes('\n') || undefined}>
      {text.slice(0, mostLetters)}
    </span>
  )
}

/** A choice with its colour, or a person without one. */
export const OptionChip = ({ color, label }: { label: string; color?: string }) => (
  <span
    className={styles.chip}
    style={{ '--option': color } as CSSProperties}
    data-person={!color || undefined}
  >
    {color && <i className={styles.dot} />}
    <span className={styles.text}>{label}</span>
  </span>
)
