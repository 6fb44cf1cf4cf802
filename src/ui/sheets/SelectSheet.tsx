/*
 * A form control for choosing one of several options: a button shows the current label, and a
 * sheet lists the options to pick from. The value belongs to the parent: a pick goes out through
 * onChange, and the button changes only when the parent passes the new value back. The search text
 * and the scroll position belong to the list inside the sheet.
 */
import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '../icons/Icon.tsx'
import { SearchField } from '../kit/SearchField.tsx'
import { useSearchBox } from '../kit/useSearchBox.ts'
import { Opened, useOver } from '../layers/Over.tsx'
import { PickerButton } from './PickerButton.tsx'
import styles from './SelectSheet.module.css'
import { Sheet } from './Sheet.tsx'

/** Labels come translated. */
interface SelectOption<Value> {
  /**
   * Compared with ===, so an object must be the same instance to count as chosen. Its string form
   * is the React key and has to be unique too: 1 and '1' would collide.
   */
  value: Value
  label: string
  disabled?: boolean
}

/** With more options than this the sheet has a search field. */
export const sheetSearchThreshold = 8

const layerOverFullScreen = 1000

interface Props<Value> {
  /**
   * If no option has this value, the button shows the placeholder and no row is marked.
   */
  value: Value
  options: readonly SelectOption<Value>[]
  onChange: (value: Value) => void
  className?: string
  title?: string
  placeholder?: string
  /**
   * Names the button together with the shown label, and heads the sheet when there is no title.
   */
  ariaLabel?: string
  disabled?: boolean
  /** Lifts the sheet above every full-screen page. */
  portal?: boolean
}

/** Shows the chosen option and opens a sheet with all of them. */
export function SelectSheet<Value>(props: Props<Value>) {
  const { value, options, onChange, className, title, placeholder, ariaLabel, disabled, portal } = props
  const tr = useTr()
  const choice = useOver()
  return (
    <>
      <PickerButton
        icon="chevronDown"
        text={options.find((option) => option.value === value)?.label ?? ''}
        placeholder={placeholder ?? tr('请选择')}
        label={ariaLabel}
        className={className}
        disabled={disabled}
        onClick={() => choice.open(true)}
      />
      <Opened over={choice}>
        {(_, close) => (
          <Sheet
            title={title ?? ariaLabel ?? placeholder ?? tr('请选择')}
            close={close}
            zIndex={portal ? layerOverFullScreen : undefined}
          >
            <Options
              value={value}
              options={options}
              choose={(chosen) => {
                // Runs for the option that is already chosen as well, so onChange may bring the
                // same value again.
                onChange(chosen)
                close()
              }}
            />
          </Sheet>
        )}
      </Opened>
    </>
  )
}

interface OptionsProps<Value> {
  value: Value
  options: readonly SelectOption<Value>[]
  choose: (value: Value) => void
}

function Options<Value>({ value, options, choose }: OptionsProps<Value>) {
  const tr = useTr()
  const search = useSearchBox()
  const current = useRef<HTMLButtonElement>(null)
  // Runs once on mounting and before painting, so a long list appears with the chosen row already
  // in sight. Without a chosen row the ref is null and nothing scrolls.
  useLayoutEffect(() => {
    current.current?.scrollIntoView({ block: 'nearest' })
  }, [])

  const wanted = search.applied.toLowerCase()
  // An empty search is contained in every label, so all options show. Disabled ones are found too,
  // but can't be picked.
  const found = options.filter((option) => option.label.toLowerCase().includes(wanted))
  // The search field depends on the number of all options, not of those found, so it doesn't
  // vanish while typing narrows the list.
  return (
    <>
      {options.length > sheetSearchThreshold && (
        <div className={styles.search}>
          <SearchField {...search.inputProps} placeholder={tr('搜索…')} />
        </div>
      )}
      {found.length === 0 && <p className={styles.none}>{tr('没有匹配项')}</p>}
      {found.map((option) => {
        const chosen = option.value === value
        return (
          <button
            key={String(option.value)}
            ref={chosen ? current : undefined}
            type="button"
            className={styles.option}
            aria-current={chosen || undefined}
            disabled={option.disabled}
            onClick={() => choose(option.value)}
          >
            <span className={styles.label}>{option.label}</span>
            {chosen && <Icon name="check" size={13} full />}
          </button>
        )
      })}
    </>
  )
}
