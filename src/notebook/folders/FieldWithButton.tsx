import { type FormEvent, useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import styles from './sheets.module.css'

interface Props {
  label: string
  placeholder: string
  submit: string
  /** What the field begins with. */
  text?: string
  autoFocus?: boolean
  onChange?: (text: string) => void
  /** Hears what was typed, unless it is blank; the field is empty then. */
  onSubmit: (text: string) => void
}

/** A line to write, and what is done with it. */
export function FieldWithButton(props: Props) {
  const { label, placeholder, submit, text = '', autoFocus, onChange, onSubmit } = props
  const [typed, setTyped] = useState(text)
  const change = (next: string) => {
    setTyped(next)
    onChange?.(next)
  }
  const isBlank = typed.trim() === ''
  const send = (event: FormEvent) => {
    event.preventDefault()
    if (isBlank) return
    onSubmit(typed)
    change('')
  }
  return (
    <form className={styles.line} onSubmit={send}>
      <TextField
        label={label}
        labelHidden
        placeholder={placeholder}
        value={typed}
        onChange={change}
        autoFocus={autoFocus}
        autoComplete="off"
        enterKeyHint="done"
      />
      <Button type="submit" size="tall" disabled={isBlank}>
        {submit}
      </Button>
    </form>
  )
}
