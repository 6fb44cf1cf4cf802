import type { ReactNode } from 'react'
import type { useLongPress } from '../gestures/useLongPress.ts'
import { Icon } from '../icons/Icon.tsx'
import type { IconName } from '../icons/iconPaths.ts'
import styles from './Row.module.css'

interface Look {
  icon?: IconName
  /** A face or tile in place of the icon. */
  leading?: ReactNode
  title: ReactNode
  /** The second line. */
  note?: ReactNode
  /** What is set or known, at the right end. */
  value?: ReactNode
  /** The title is a word or two, and the value gets the room that it leaves. */
  short?: boolean
  /** For a row that destroys something. */
  danger?: boolean
  /** A button of its own behind the row, such as one that opens a menu. */
  action?: ReactNode
}

/** A row does one thing: it is pressed, it switches the control at its end, or it only tells. */
type Use =
  | {
      onClick: () => void
      disabled?: boolean
      /** Where the press leads: to a page (the usual), out of the app, or nowhere. */
      leads?: 'on' | 'out' | 'nowhere'
      /** For a list of which one is chosen. */
      selected?: boolean
      /** The page that it leads to is open, beside the list. */
      current?: boolean
      /** What a long press does, from `useLongPress`. */
      hold?: ReturnType<typeof useLongPress>
      /** Tells of it to whoever has a mouse. */
      tooltip?: string
      control?: never
    }
  | { control: ReactNode; onClick?: never }
  | { control?: never; onClick?: never }

/** Stands in a `Card`; the lines between rows draw themselves. */
export function Row(props: Look & Use) {
  const { icon, leading, title, note, value, short, danger, action } = props
  const content = (
    <>
      {leading ? (
        <span className={styles.leading}>{leading}</span>
      ) : (
        icon && <Icon name={icon} size={18} full />
      )}
      <span className={styles.main} data-short={short && value ? true : undefined}>
        <span className={styles.text}>
          <span className={styles.title}>{title}</span>
          {note && <span className={styles.note}>{note}</span>}
        </span>
        {(value || value === 0) && <span className={styles.value}>{value}</span>}
        <RowEnd {...props} />
      </span>
    </>
  )
  return (
    <div
      className={styles.row}
      data-danger={danger || undefined}
      data-current={(props.onClick && props.current) || undefined}
    >
      {props.onClick ? (
        <button
          type="button"
          className={styles.content}
          disabled={props.disabled}
          aria-pressed={props.selected}
          aria-current={props.current || undefined}
          title={props.tooltip}
          onClick={props.onClick}
          {...props.hold}
        >
          {content}
        </button>
      ) : props.control ? (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control is handed in.
        <label className={styles.content}>{content}</label>
      ) : (
        <div className={styles.content}>{content}</div>
      )}
      {action && <span className={styles.action}>{action}</span>}
    </div>
  )
}

function RowEnd(use: Use) {
  if (use.control) return use.control
  if (!use.onClick || use.leads === 'nowhere') return null
  if (use.selected !== undefined) return use.selected && <Icon name="check" size={18} />
  return use.leads === 'out' ? (
    <Icon name="external" size={14} full />
  ) : (
    <Icon name="chevronRight" size={16} />
  )
}
