import { type KeyboardEvent, type SubmitEvent, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useFocusMeanwhile } from '../shared/useFocusMeanwhile.ts'
import styles from './EditBar.module.css'

interface Props {
  label: string
  text: string
  type?: 'date' | 'text'
  onChange: (text: string) => void
  onDone: () => void
  onCancel: () => void
}

/** One value at the bottom of the page, in place of the footer. */
export function EditBar({ label, onCancel, onChange, onDone, text, type = 'text' }: Props) {
  const tr = useTr()
  const bar = useRef<HTMLFormElement>(null)
  useFocusMeanwhile(bar)
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    onDone()
  }
  const pressed = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposingKey(event.nativeEvent)) return
    event.preventDefault()
    onCancel()
  }
  return (
    <form ref={bar} className={styles.bar} onSubmit={submit} onKeyDown={pressed}>
      <div className={styles.field}>
        <TextField
          label={label}
          type={type}
          value={text}
          onChange={onChange}
          enterKeyHint="done"
          autoComplete="off"
        />
      </div>
      <Button size="tall" onClick={onCancel}>
        {tr('取消')}
      </Button>
      <Button type="submit" size="tall" kind="primary">
        {tr('确定')}
      </Button>
    </form>
  )
}
