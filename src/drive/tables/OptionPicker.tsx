import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { OptionChip } from './CellContent.tsx'
import type { CloudTableColumn } from './cloudTable.ts'
import styles from './sheets.module.css'

interface Props {
  column: CloudTableColumn
  participants: readonly string[]
  current: unknown
  /** An empty text clears the cell. */
  onChoose: (key: string) => void
  onClose: Close
}

/** The choices of a cell, or the persons. */
export function OptionPicker({ column, current, onChoose, onClose, participants }: Props) {
  const tr = useTr()
  const { applied, inputProps } = useSearchBox()
  const options =
    column.type === 'person'
      ? participants.map((name) => ({ id: name, label: `@${name}`, color: '' }))
      : column.config.options
  const wanted = applied.toLowerCase()
  const found = options.filter(({ label }) => label.toLowerCase().includes(wanted))
  return (
    <Sheet
      title={column.name}
      close={onClose}
      actions={
        <Button size="tall" onClick={() => onChoose('')}>
          {tr('清除')}
        </Button>
      }
    >
      {options.length > sheetSearchThreshold && (
        <div className={styles.search}>
          <SearchField {...inputProps} placeholder={tr('搜索')} />
        </div>
      )}
      {found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
      <div className={styles.well}>
        {found.map(({ color, id, label }) => (
          <Row
            key={id}
            title={<OptionChip label={label} color={color} />}
            selected={id === current}
            onClick={() => onChoose(id)}
          />
        ))}
      </div>
    </Sheet>
  )
}
