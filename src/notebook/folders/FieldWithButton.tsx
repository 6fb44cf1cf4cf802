import { type FormEvent, useEffect, useRef, useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import styles from './sheets.module.css'

interface Props {
  label: string
  placeholder: string
  submit: string
  /** What the field begins with. */
  text?: string
  /** Whoever opens its sheet writes at once. */
  isFirst?: boolean
  onChange?: (text: string) => void
  /** Hears what was typed, unless it is blank. That stays there if the answer is no. */
  onSubmit: (text: string) => unknown
}

/** A line to write, and what is done with it. */
export function FieldWithButton(props: Props) {
  const { label, placeholder, submit, text = '', isFirst = false, onChange, onSubmit } = props
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isFirst) field.current?.focus()
  }, [isFirst])
  const [typed, setTyped] = useState(text)
  const change = (next: string) => {
    setTyped(next)
    onChange?.(next)
  }
  const [isBusy, setBusy] = useState(false)
  const isBlank = typed.trim() === ''
  const send = async (event: FormEvent) => {
    event.preventDefault()
    if (isBlank || isBusy) return
    setBusy(true)
    const isDone = (await onSubmit(typed)) !== false
    setBusy(false)
    if (isDone) change('')
  }
  return (
    <form className={styles.line} onSubmit={send}>
      <TextField
        ref={field}
        label={label}
        labelHidden
        placeholder={placeholder}
        value={typed}
        onChange={change}
        readOnly={isBusy}
        autoComplete="off"
        enterKeyHint="done"
      />
      <Button type="submit" size="tall" busy={isBusy} disabled={isBlank}>
        {submit}
      </Button>
    </form>
  )
}
