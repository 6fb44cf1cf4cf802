/*
 * Draws the options of a question as buttons below a line of guidance. It keeps no selection: a
 * tap reports the value through onChoose, and the check marks follow the selected list that the
 * parent passes in.
 */
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { QuestionOption } from './asks.ts'
import styles from './QuestionSheet.module.css'
import request from './request.module.css'

interface Props {
  /**
   * The value is both the React key and the mark of being selected, so it has to be unique among
   * the options.
   */
  options: readonly QuestionOption[]
  multiple?: boolean
  /** Stands above the options in place of how to answer; empty for nothing. */
  hint?: string
  selected: readonly string[]
  /** An answer is on its way. */
  busy?: boolean
  onChoose: (value: string) => void
}

export function QuestionOptions({ options, multiple, hint, selected, busy, onChoose }: Props) {
  const tr = useTr()
  // With ?? only a missing hint gets the standard words; an empty one is kept and hides the line.
  const words = hint ?? (multiple ? tr('可选择多项。') : tr('点选一项即可回答。'))
  return (
    <>
      {words && <p className={request.description}>{words}</p>}
      {options.map(({ value, label, description }) => {
        // Shown as a check in either case, but announced through aria-pressed only where several
        // may be chosen and the button acts as a toggle.
        const isSelected = selected.includes(value)
        return (
          <button
            key={value}
            type="button"
            className={styles.option}
            disabled={busy}
            aria-pressed={multiple ? isSelected : undefined}
            onMouseDown={preventButtonFocusSteal}
            onClick={() => onChoose(value)}
          >
            <span className={styles.words}>
              {label}
              {description && <span className={styles.description}>{description}</span>}
            </span>
            {isSelected && <Icon name="check" size={16} full />}
          </button>
        )
      })}
    </>
  )
}
