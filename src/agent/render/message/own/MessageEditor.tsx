/*
 * Lets the user change the words of a message, with warnings and the buttons to cancel or send
 * below the field. It is controlled: text, state and error come in with the edit, and each change
 * goes out through onChange, so the caller must keep it and hand it back. A draft that arrives as
 * "new" is focused and scrolled into view, and then that state is cleared.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useFittedHeight } from '#composer/useFittedHeight.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import styles from '../message.module.css'
import { QuoteBar } from '../QuoteBar.tsx'
import type { MessageEdit } from './messageEdits.ts'

interface Props {
  edit: MessageEdit
  /** What it and its button are called. */
  label?: string
  sendLabel?: string
  /** Stands below the words. */
  note?: ReactNode
  quote?: Quote
  allowEmpty: boolean
  /** Nothing can be sent anew while the assistant works. */
  running: boolean
  /** How many later messages go with it. */
  later: number
  /**
   * Gets a whole edit that takes the place of the old one, not just the fields that changed.
   */
  onChange: (edit: MessageEdit) => void
  onSend: () => void
  onCancel: () => void
}

/**
 * Milliseconds after opening in which a resized viewport still scrolls the editor into view.
 */
const keyboardAppearsWithin = 1200

/** A sent message while its words are changed, in the place where it stood. */
export function MessageEditor(props: Props) {
  const { edit, quote, allowEmpty, running, later, onChange, onSend, onCancel } = props
  const tr = useTr()
  const { label = tr('编辑并重发'), sendLabel = tr('保存并重发'), note } = props
  const editor = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  useFittedHeight(field, edit.text)
  useBackHandler(() => {
    onCancel()
    return true
  })

  const isNew = edit.state === 'new'
  // An effect event reads the latest edit and onChange, so neither has to be a dependency that
  // would run the effect again at each keystroke.
  const shown = useEffectEvent(() => onChange({ ...edit, state: undefined }))
  // Clearing the state at the end makes isNew false and runs this again, which then returns at
  // once. A cleanup that removed the listener would fire at that moment, before the keyboard has
  // opened; the timer removes it instead.
  useEffect(() => {
    if (!isNew) return
    const element = field.current!
    // The browser's own jump on focus is held back, since show scrolls smoothly and only as far as
    // needed.
    element.focus({ preventScroll: true })
    element.setSelectionRange(element.value.length, element.value.length)
    const show = () => editor.current!.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
    show()
    window.visualViewport?.addEventListener('resize', show)
    const stop = () => window.visualViewport?.removeEventListener('resize', show)
    setTimeout(stop, keyboardAppearsWithin)
    shown()
  }, [isNew])

  // Typing hands over the text alone, so an error shown before goes unless the caller carries it
  // on. Escape is ignored while an input method is composing. Blank text can be sent only with
  // allowEmpty, and nothing while running.
  return (
    <div ref={editor} className={styles.editor}>
      <QuoteBar quote={quote} />
      <textarea
        ref={field}
        className={styles.field}
        rows={1}
        aria-label={label}
        value={edit.text}
        onChange={(event) => onChange({ text: event.target.value })}
        onKeyDown={({ key, nativeEvent }) => key === 'Escape' && !isComposingKey(nativeEvent) && onCancel()}
      />
      {note && <p className={styles.editorNote}>{note}</p>}
      {edit.error && (
        <p role="alert" className={styles.editorNote}>
          <Icon name="warn" size={16} full />
          {tr(edit.error)}
        </p>
      )}
      {later > 0 && (
        <p className={styles.editorNote}>
          <Icon name="warn" size={16} full />
          {fillPlaceholders(tr('重发会删除它后面的 {n} 条消息和回复'), { n: later })}
        </p>
      )}
      <div className={styles.choices}>
        <Button size="small" onMouseDown={preventButtonFocusSteal} onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button
          size="small"
          kind="primary"
          icon="arrowUp"
          disabled={running || (isBlank(edit.text) && !allowEmpty)}
          onMouseDown={preventButtonFocusSteal}
          onClick={onSend}
        >
          {sendLabel}
        </Button>
      </div>
    </div>
  )
}
