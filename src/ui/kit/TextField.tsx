/*
 * Renders the one-line and the many-line text field of a form. Both are controlled: they take out
 * their own props, spread the rest onto the native element and let `described` and the attributes
 * after it win over what the caller passed. The id from `useId` ties together label, field and the
 * note below.
 */
import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import styles from './Field.module.css'
import { FieldNote, RequiredMark } from './Field.tsx'
import { useFormWaits } from './FormFields.tsx'

interface Common {
  label: string
  /** Keeps the label from sight where the placeholder says as much. */
  labelHidden?: boolean
  value: string
  onChange: (value: string) => void
  hint?: ReactNode
  error?: string
}

interface TextFieldProps
  extends Common,
    Omit<ComponentProps<'input'>, 'className' | 'style' | 'size' | keyof Common> {
  /** Stands before what is typed, such as a country code. */
  before?: ReactNode
  /** A unit or a button at the end. */
  after?: ReactNode
}

export function TextField(props: TextFieldProps) {
  // `required` stays in `rest`: it puts the mark beside the label and still reaches the input
  // itself.
  const { label, labelHidden, value, onChange, hint, error, before, after, ...rest } = props
  const id = useId()
  // A waiting form makes the field read-only, not disabled, because a disabled input can't hold
  // the focus.
  const waits = useFormWaits()
  return (
    <div className={styles.field}>
      {!labelHidden && (
        <label htmlFor={id} className={styles.label}>
          {label}
          {rest.required && <RequiredMark />}
        </label>
      )}
      <div className={styles.box}>
        {before && <span className={styles.before}>{before}</span>}
        <input
          type="text"
          {...rest}
          {...described(id, props)}
          readOnly={rest.readOnly || waits}
          className={styles.input}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
        {after && <span className={styles.after}>{after}</span>}
      </div>
      <FieldNote id={`${id}note`} hint={hint} error={error} />
    </div>
  )
}

interface TextAreaProps
  extends Common,
    Omit<ComponentProps<'textarea'>, 'className' | 'style' | keyof Common> {
  /** Lines shown while there is less text; the field grows with it. */
  rows?: number
}

export function TextArea(props: TextAreaProps) {
  const { label, labelHidden, value, onChange, hint, error, rows = 2, ...rest } = props
  const id = useId()
  const waits = useFormWaits()
  const lines = useRef<HTMLDivElement>(null)
  // Runs once, before the first paint, and only for a field that takes the focus by itself, so the
  // caret isn't seen to jump. Later changes of the text leave the caret alone.
  useLayoutEffect(() => {
    // Browsers begin in front of the text.
    const field = rest.autoFocus && lines.current!.querySelector('textarea')
    // Start and end are the same, so nothing is selected: with five characters the caret goes to
    // 5.
    if (field) field.setSelectionRange(field.value.length, field.value.length)
  }, [])
  return (
    <div className={styles.field}>
      {!labelHidden && (
        <label htmlFor={id} className={styles.label}>
          {label}
        </label>
      )}
      <div className={styles.box}>
        <div ref={lines} className={styles.lines} data-text={value}>
          <textarea
            {...rest}
            {...described(id, props)}
            readOnly={rest.readOnly || waits}
            className={styles.input}
            rows={rows}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
        </div>
      </div>
      <FieldNote id={`${id}note`} hint={hint} error={error} />
    </div>
  )
}

type Described = Common & Pick<ComponentProps<'input'>, 'aria-invalid'>

/**
 * Spread after the caller's props, so its keys win even where they are undefined. That is why a
 * caller's `aria-invalid` is passed on by hand when there is no error. The note's id is named only
 * if there is an error or a hint to read.
 */
const described = (id: string, { label, labelHidden, hint, error, ...rest }: Described) => ({
  id,
  'aria-label': labelHidden ? label : undefined,
  'aria-invalid': error ? true : rest['aria-invalid'],
  'aria-describedby': error || hint ? `${id}note` : undefined,
})
