import { type KeyboardEvent, useId, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './CallReplyInput.module.css'
import { callReplies } from './callReplies.ts'
import { formatText } from './dialTexts.ts'

const callReplyMaxChars = 200

interface Props {
  /** What the line is meant for, such as a question of the callee: half-written it is kept under this name. */
  draft: string
  placeholder: string
  /** Its name for assistive technology, where the placeholder says something else. */
  label?: string
  action: string
  busyLabel: string
  /** Somebody waits for it. */
  urgent?: boolean
  disabled?: boolean
  onSubmit: (text: string) => Promise<{ ok: boolean; message?: string }>
}

/** One line that is said into a call, or answers a question there. It stays until it has been taken. */
export function CallReplyInput(props: Props) {
  const { draft, placeholder, label = placeholder, action, busyLabel, urgent, disabled, onSubmit } = props
  const tr = useTr()
  const id = useId()
  const typed = useStore(callReplies, ({ drafts }) => drafts.get(draft)?.text) ?? ''
  const [isSending, setIsSending] = useState(false)
  const [error, setError] = useState<string>()
  const text = typed.trim()
  const isTooLong = [...text].length > callReplyMaxChars
  const canSend = !disabled && !isSending && text !== '' && !isTooLong

  const type = (text: string) => {
    setError(undefined)
    if (text) callReplies.keep(draft, { text })
    else callReplies.drop(draft)
  }
  const send = async () => {
    if (!canSend) return
    setIsSending(true)
    const answer = (await ensureAiConsent()) && (await onSubmit(text))
    setIsSending(false)
    if (!answer) return
    const { ok, message } = answer
    if (!ok) return setError(message)
    // It may have been written on meanwhile, on another card of the call.
    if (callReplies.get(draft)?.text.trim() === text) type('')
  }
  const sendOnEnter = (event: KeyboardEvent) => {
    const isComposing = isComposingKey(event.nativeEvent)
    if (event.key === 'Enter' && !isComposing) void send()
  }
  const note = isTooLong ? formatText(tr, '最多 {n} 字', { n: callReplyMaxChars }) : error && tr(error)
  return (
    <div>
      <div className={styles.field}>
        <input
          className={styles.input}
          type="text"
          enterKeyHint="send"
          aria-label={tr(label)}
          aria-describedby={note ? id : undefined}
          placeholder={tr(placeholder)}
          value={typed}
          disabled={disabled}
          // Not disabled, which would take the keyboard away.
          readOnly={isSending}
          onChange={(event) => type(event.target.value)}
          onKeyDown={sendOnEnter}
        />
        <Button
          ref={keepFree}
          size="pill"
          kind={urgent ? 'primary' : 'plain'}
          busy={isSending}
          disabled={!canSend && !isSending}
          onClick={() => void send()}
        >
          {tr(isSending ? busyLabel : action)}
        </Button>
      </div>
      {note && (
        <p id={id} role="alert" className={styles.error}>
          {note}
        </p>
      )}
    </div>
  )
}
