import { type ReactNode, useId } from 'react'
import type { useLongPress } from '#ui/gestures/useLongPress.ts'
import styles from './rows.module.css'

interface Look {
  /** 40 wide. */
  face: ReactNode
  name: ReactNode
  /** Tags behind the name. */
  tags?: ReactNode
  /** The second line. */
  note?: ReactNode
  /** A sign at the end of the row. */
  sign?: ReactNode
  /** Buttons behind the row. */
  actions?: ReactNode
}

/** A row is pressed, or switches the box at its end, or only tells. */
type Use =
  | {
      onClick: () => void
      /** What a long press does. */
      hold?: ReturnType<typeof useLongPress>
      /** Its page stands beside the list. */
      isOpen?: boolean
      /** Says what the press shows; the row's own words are read after it. */
      label?: string
      control?: never
    }
  | { control: ReactNode; onClick?: never }
  | { control?: never; onClick?: never }

/** Somebody in a list that stands on the bare page. */
export function PersonRow(props: Look & Use) {
  const { actions, control, face, name, note, onClick, sign, tags } = props
  const wordsId = useId()
  const content = (
    <>
      {face}
      <span id={wordsId} className={styles.words}>
        <span className={styles.line}>
          <span className={styles.name}>{name}</span>
          {tags}
        </span>
        {note && <span className={styles.note}>{note}</span>}
      </span>
      {sign}
      {control}
    </>
  )
  return (
    <div className={styles.row}>
      {onClick ? (
        <button
          type="button"
          className={styles.content}
          aria-current={props.isOpen || undefined}
          aria-label={props.label}
          aria-describedby={props.label && wordsId}
          onClick={onClick}
          {...props.hold}
        >
          {content}
        </button>
      ) : control ? (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control is handed in.
        <label className={styles.content}>{content}</label>
      ) : (
        <div className={styles.content}>{content}</div>
      )}
      {actions && <span className={styles.actions}>{actions}</span>}
    </div>
  )
}

/** Stands over a part of such a list. */
export const ListHead = ({ title, count }: { title: string; count?: number }) => (
  <h2 className={styles.head}>
    <bdi className={styles.title}>{title}</bdi>
    {count !== undefined && <span className={styles.count}>{count}</span>}
  </h2>
)
