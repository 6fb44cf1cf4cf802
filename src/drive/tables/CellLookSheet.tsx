import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { fillOf, inkOf } from './cellLook.ts'
import { type CloudCellStyle, cellFillColors, cellTextColors } from './cloudTable.ts'
import styles from './sheets.module.css'

interface Props {
  columnName: string
  /** What stands in the cell: it may have more to say than there is room for. */
  text: string
  style: CloudCellStyle
  onChange: (change: (style: CloudCellStyle) => CloudCellStyle) => void
  onClose: Close
}

/** About as many are seen in the widest cell. */
const cellLetters = 12

/** How a cell looks. What is chosen shows at once in the cell above. */
export function CellLookSheet({ columnName, onChange, onClose, style, text }: Props) {
  const tr = useTr()
  const set = (part: CloudCellStyle) => onChange((before) => ({ ...before, ...part }))
  const toggleBold = () => onChange(({ bold, ...rest }) => (bold ? rest : { ...rest, bold: true }))
  return (
    <Sheet clear title={`${columnName} · ${tr('单元格')}`} close={onClose}>
      {text.length > cellLetters && <p className={styles.whole}>{text}</p>}
      <div className={styles.alignments}>
        <span>{tr('水平')}</span>
        <Segments
          label={tr('水平')}
          value={style.align ?? 'left'}
          options={[
            { value: 'left', label: tr('左对齐') },
            { value: 'center', label: tr('居中') },
            { value: 'right', label: tr('右对齐') },
          ]}
          onChange={(align) => set({ align })}
        />
        <span>{tr('垂直')}</span>
        <Segments
          label={tr('垂直')}
          value={style.valign ?? 'middle'}
          options={[
            { value: 'top', label: tr('顶对齐') },
            { value: 'middle', label: tr('居中') },
            { value: 'bottom', label: tr('底对齐') },
          ]}
          onChange={(valign) => set({ valign })}
        />
      </div>
      <span className={styles.label}>{tr('填充')}</span>
      <div className={styles.colors}>
        {cellFillColors.map((bg, at) => (
          <button
            key={bg}
            type="button"
            className={styles.color}
            aria-label={`${tr('填充')} ${at + 1}`}
            aria-pressed={style.bg === bg}
            onClick={() => set({ bg })}
          >
            <span className={styles.swatch} style={{ background: fillOf(bg) }} />
          </button>
        ))}
      </div>
      <span className={styles.label}>{tr('文字')}</span>
      <div className={styles.colors}>
        {cellTextColors.map((color, at) => (
          <button
            key={color}
            type="button"
            className={styles.color}
            aria-label={`${tr('文字')} ${at + 1}`}
            aria-pressed={style.color === color}
            onClick={() => set({ color })}
          >
            <span className={styles.swatch} data-ink style={{ color: inkOf(color) }}>
              A
            </span>
          </button>
        ))}
      </div>
      <div className={styles.buttons}>
        <Button size="tall" aria-pressed={style.bold ?? false} onClick={toggleBold}>
          <b aria-hidden="true">B</b> {tr('加粗')}
        </Button>
        <Button size="tall" onClick={() => onChange(() => ({}))}>
          {tr('清除样式')}
        </Button>
      </div>
    </Sheet>
  )
}
