import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '../composingKey.ts'
import { Icon } from '../icons/Icon.tsx'
import { hasTouchKeyboard } from '../keyboard/touchKeyboard.ts'
import { IconButton } from './IconButton.tsx'
import styles from './SearchField.module.css'

interface Props {
  value: string
  onChange: (value: string) => void
  /** Told the text to search for, which half a word of an input method is not. */
  onApply: (value: string) => void
  /** Says what is searched; also the field's name unless it has one. */
  placeholder: string
  label?: string
  /** What the button at its end does, where "清除搜索" isn't the word for it. */
  clearLabel?: string
  /** That button ends the search, and stands there without a text too. */
  onClose?: () => void
  /** Somebody has asked for it, and types at once. */
  takesFocus?: boolean
  /** It is among things that the keys go on to: Enter does nothing. */
  keepsFocus?: boolean
  /** Hears each key first, but none that an input method takes. */
  onKey?: (event: KeyboardEvent<HTMLInputElement>) => void
  /** How much there is to be found, or was found. */
  count?: ReactNode
  maxLength?: number
}

export function SearchField(props: Props) {
  const tr = useTr()
  const { value, onChange, onApply, placeholder, label = placeholder, count, maxLength } = props
  const { clearLabel = tr('清除搜索'), keepsFocus = false, onClose, onKey, takesFocus } = props
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (takesFocus) input.current?.focus()
  }, [])
  const change = (text: string, composing: boolean) => {
    onChange(text)
    if (!composing) onApply(text)
  }
  const clear = () => {
    change('', false)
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
        aria-label={label}
        maxLength={maxLength}
        enterKeyHint="search"
        autoComplete="off"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        onChange={(event) => change(event.target.value, (event.nativeEvent as InputEvent).isComposing)}
        onCompositionEnd={(event) => change(event.currentTarget.value, false)}
        onBlur={(event) => onApply(event.currentTarget.value)}
        onKeyDown={(event) => {
          // On iPhones the key that ends a composition comes after it, with this code.
          if (isComposingKey(event.nativeEvent)) return
          onKey?.(event)
          if (event.key !== 'Enter') return
          if (keepsFocus) event.preventDefault()
          else if (hasTouchKeyboard()) event.currentTarget.blur()
        }}
      />
      {count && (
        <span className={styles.count} role="status">
          {count}
        </span>
      )}
      {(value || onClose) && (
        <IconButton icon="close" size={14} tone="dim" label={clearLabel} onClick={onClose ?? clear} />
      )}
    </div>
  )
}
