import type { KeyboardEvent, Ref } from 'react'
import { isComposingKey } from '#ui/composingKey.ts'
import styles from './GrowingText.module.css'

/** A pasted text in one line. */
const withoutLineBreaks = (text: string) =>
  text.replace(/\s+/g, (blanks) => (blanks.includes('\n') ? ' ' : blanks))

interface Props {
  ref?: Ref<HTMLTextAreaElement>
  className?: string
  label: string
  placeholder: string
  value: string
  disabled: boolean
  /** However long the text is, it has no breaks of its own. */
  oneLine?: boolean
  onChange: (value: string) => void
  onEnter?: () => void
}

/** A field without a frame that is as high as its text. */
export function GrowingText(props: Props) {
  const { ref, className = '', label, placeholder, value, disabled, oneLine, onChange, onEnter } = props
  function onKeyDown(event: KeyboardEvent) {
    // Some keyboards send the Enter that ends a composition after it.
    if (event.key !== 'Enter' || isComposingKey(event.nativeEvent) || !onEnter) return
    event.preventDefault()
    onEnter()
  }
  return (
    <div className={`${styles.field} ${className}`} data-text={value || placeholder}>
      <textarea
        ref={ref}
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        value={value}
        disabled={disabled}
        enterKeyHint={onEnter && 'next'}
        spellCheck={false}
        dir="auto"
        onChange={({ target }) => onChange(oneLine ? withoutLineBreaks(target.value) : target.value)}
        onKeyDown={onKeyDown}
      />
    </div>
  )
}
