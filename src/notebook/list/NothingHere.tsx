/*
 * Draws a title, a text and a row of buttons, if there are any.
 */
import { Button } from '#ui/kit/Button.tsx'
import styles from './NothingHere.module.css'

interface Props {
  title: string
  text: string
  /**
   * The label also serves as the React key, so no two actions may share one.
   */
  actions?: readonly { label: string; disabled?: boolean; onClick: () => void }[]
}

/** Stands in place of a list that has nothing. */
export const NothingHere = ({ title, text, actions = [] }: Props) => (
  <div className={styles.nothing}>
    <h2>{title}</h2>
    <p>{text}</p>
    <div className={styles.actions}>
      {actions.map(({ label, ...button }) => (
        <Button key={label} {...button}>
          {label}
        </Button>
      ))}
    </div>
  </div>
)
