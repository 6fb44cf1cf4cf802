/*
 * Edits a sent message in a text field that grows with its content, and hands the result to
 * onSend. The draft starts from the given text and lives here until it is sent or cancelled; the
 * back action and Escape both cancel.
 */
import { useEffect, useRef, useState } from 'react'
import { keepFieldFocus } from '#composer/keepFieldFocus.ts'
import { useFittedHeight } from '#composer/useFittedHeight.ts'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { useBackHandler } from '#ui/back.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './message.module.css'
import { QuoteBar } from './QuoteBar.tsx'

interface Props {
  text: string
  quote?: Quote
  allowEmpty: boolean
  onSend: (text: string) => void
  onCancel: () => void
}

/**
 * In milliseconds, how long the editor follows changes of the viewport after it opens.
 */
const keyboardAppearsWithin = 1200

/** A sent message while its words are changed, in the place where it stood. */
export function MessageEditor({ text, quote, allowEmpty, onSend, onCancel }: Props) {
  const tr = useTr()
  const [edited, setEdited] = useState(text)
  const field = useRef<HTMLTextAreaElement>(null)
  useFittedHeight(field, edited)
  // Returning true tells the back handling that the step was used for cancelling.
  useBackHandler(() => {
    onCancel()
    return true
  })

  // Runs once on mount. It focuses without the browser's own scrolling, puts the caret after the
  // last character and scrolls the editor into view itself.
  useEffect(() => {
    const element = field.current!
    element.focus({ preventScroll: true })
    element.setSelectionRange(element.value.length, element.value.length)
    const show = () => element.scrollIntoView({ block: 'end', behavior: 'smooth' })
    show()
    // An on-screen keyboard shrinks the visual viewport after focus, so the editor is scrolled
    // again on each resize. The timer ends this, or later resizes would keep pulling the page
    // back.
    window.visualViewport?.addEventListener('resize', show)
    const stop = () => window.visualViewport?.removeEventListener('resize', show)
    const timer = setTimeout(stop, keyboardAppearsWithin)
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [])

  // Escape is ignored during text composition, where it belongs to the input method. Blank text
  // can be sent only with allowEmpty.
  return (
    <div className={styles.editor}>
      <QuoteBar quote={quote} />
      <textarea
        ref={field}
        className={styles.field}
        rows={1}
        aria-label={tr('编辑并重发')}
        value={edited}
        onChange={(event) => setEdited(event.target.value)}
        onKeyDown={({ key, nativeEvent }) => key === 'Escape' && !nativeEvent.isComposing && onCancel()}
      />
      <div className={styles.choices}>
        <Button size="small" onMouseDown={keepFieldFocus} onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button
          size="small"
          kind="primary"
          icon="arrowUp"
          disabled={isBlank(edited) && !allowEmpty}
          onMouseDown={keepFieldFocus}
          onClick={() => onSend(edited)}
        >
          {tr('保存并重发')}
        </Button>
      </div>
    </div>
  )
}
