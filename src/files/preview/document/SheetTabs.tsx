/*
 * Draws a tab for each sheet name and reports a press by its index, so sheets with equal names
 * stay apart. The marked tab follows `selected`; no choice is kept here.
 */
import { useTr } from '#i18n/locale.ts'
import styles from './document.module.css'

interface Props {
  names: readonly string[]
  selected: number
  onSelect: (sheet: number) => void
}

export function SheetTabs({ names, selected, onSelect }: Props) {
  const tr = useTr()
  return (
    <div className={styles.tabs} role="tablist" aria-label={tr('表格')}>
      {names.map((name, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: sheets are their places
          key={index}
          type="button"
          role="tab"
          className={styles.tab}
          aria-selected={index === selected}
          onClick={() => onSelect(index)}
        >
          {name}
        </button>
      ))}
    </div>
  )
}
