import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '../Icon.tsx'
import { IconButton } from './IconButton.tsx'
import styles from './SearchField.module.css'

interface Props {
  value: string
  onChange: (value: string) => void
  /** Says what is searched; also the field's name. */
  placeholder: string
}

export function SearchField({ value, onChange, placeholder }: Props) {
  const tr = useTr()
  const input = useRef<HTMLInputElement>(null)
  const clear = () => {
    onChange('')
    input.current?.focus()
  }
  return (
    <div className={styles.field}>
      <Icon name="search" size={16} full />
      <input
        ref={input}
        type="search"
        className={styles.input}
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        enterKeyHint="search"
        autoComplete="off"
        onChange={(event) => onChange(event.target.value)}
      />
      {value && <IconButton icon="close" size={14} tone="dim" label={tr('清除搜索')} onClick={clear} />}
    </div>
  )
}
