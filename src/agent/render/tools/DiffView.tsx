import { useTr } from '#i18n/locale.ts'
import styles from './diff.module.css'
import { diffRows } from './diff.ts'

const diffRowCap = 200

const kinds = { ' ': undefined, '-': 'removed', '+': 'added' } as const
const marks = { ' ': '', '-': '−', '+': '+' } as const

interface DiffRecord {
  path: string
  oldText?: string
  newText?: string
  additions?: number
  deletions?: number
}

/** The lines of a file that a tool changed. */
export function DiffView({ oldText = '', newText = '' }: Pick<DiffRecord, 'oldText' | 'newText'>) {
  const tr = useTr()
  const rows = diffRows(oldText, newText)
  return (
    <div className={styles.diff}>
      <div className={styles.lines}>
        {rows.slice(0, diffRowCap).map((row, index) =>
          row === 'gap' ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a change never move
            <div key={index} data-kind="gap">
              ⋯
            </div>
          ) : (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a change never move
            <div key={index} data-kind={kinds[row.sign]} data-mark={marks[row.sign]}>
              {row.text || ' '}
            </div>
          ),
        )}
        {rows.length > diffRowCap && (
          <div data-kind="gap">
            … {tr('差异过长（已显示前')} {diffRowCap} {tr('行）')}
          </div>
        )}
      </div>
    </div>
  )
}

/** How many lines came and went, as the computer counted them. */
export const DiffCounts = ({ additions = 0, deletions = 0 }: Pick<DiffRecord, 'additions' | 'deletions'>) => (
  <span className={styles.counts}>
    <span data-kind="added">+{additions}</span> <span data-kind="removed">−{deletions}</span>
  </span>
)
