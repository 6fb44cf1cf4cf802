import { type ReactNode, useId } from 'react'
import styles from './Field.module.css'

interface Props {
  label: string
  /** Marks it as one that has to be filled in. */
  required?: boolean
  hint?: ReactNode
  error?: string
  children: ReactNode
}

/** A label above any control that isn't a text: chips, segments, a button that opens a sheet. */
export function Field({ label, required, hint, error, children }: Props) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely.
    <div className={styles.field} role="group" aria-labelledby={id}>
      <span id={id} className={styles.label}>
        {label}
        {required && <RequiredMark />}
      </span>
      {children}
      <FieldNote hint={hint} error={error} />
    </div>
  )
}

export const RequiredMark = () => (
  <span aria-hidden="true" className={styles.required}>
    {' *'}
  </span>
)

/** Below a field: what is wrong, else what helps. */
export function FieldNote({ id, hint, error }: { id?: string; hint?: ReactNode; error?: string }) {
  if (error) {
    return (
      <p id={id} className={styles.error} role="alert">
        {error}
      </p>
    )
  }
  return (
    hint && (
      <div id={id} className={styles.hint}>
        {hint}
      </div>
    )
  )
}
