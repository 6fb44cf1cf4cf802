import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'

interface Props {
  title: string
  /** Whom or what it is about. */
  subtitle?: string
  label: string
  placeholder?: string
  hint?: string
  maxLength?: number
  /** A name that belongs to an account, not a word. */
  isAccount?: boolean
  value: string
  onChange: (value: string) => void
  /** What the button says; "保存" unless told otherwise. */
  confirm?: string
  /** Nothing is an answer too. */
  mayBeEmpty?: boolean
  busy: boolean
  /** Gets what was typed without blanks around it. */
  onConfirm: (value: string) => void
  close: Close
  /** Stands below the field. */
  children?: ReactNode
}

/** Asks for one short text. */
export function EntrySheet(props: Props) {
  const { busy, children, close, hint, isAccount, label, mayBeEmpty, onChange, onConfirm, title, value } =
    props
  const tr = useTr()
  const { confirm = tr('保存'), maxLength, placeholder } = props
  const text = value.trim()
  const isReady = !busy && (mayBeEmpty || text !== '')
  const send = () => {
    if (isReady) onConfirm(text)
  }
  return (
    <Sheet
      title={title}
      subtitle={props.subtitle}
      close={close}
      mayClose={() => !busy}
      actions={
        <Button kind="primary" size="tall" disabled={!isReady} onClick={send}>
          {busy ? tr('处理中…') : confirm}
        </Button>
      }
    >
      <TextField
        label={label}
        readOnly={busy}
        value={value}
        onChange={onChange}
        placeholder={placeholder}
        hint={hint}
        maxLength={maxLength}
        enterKeyHint="done"
        autoComplete="off"
        {...(isAccount && { autoCapitalize: 'off', autoCorrect: 'off', spellCheck: false })}
        onKeyDown={(event) => {
          const isComposing = isComposingKey(event.nativeEvent)
          if (event.key === 'Enter' && !isComposing) send()
        }}
      />
      {children}
    </Sheet>
  )
}
