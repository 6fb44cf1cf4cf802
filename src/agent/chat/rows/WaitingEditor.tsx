import { useEffect, useRef } from 'react'
import { resentText } from '#agent/render/message/own/resentText.ts'
import { QuoteBar } from '#agent/render/message/QuoteBar.tsx'
import { useFittedHeight } from '#composer/useFittedHeight.ts'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { parseQuotedText } from '#shared/transcript/quotes.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './WaitingMessages.module.css'

interface Props {
  text: string
  draft: string
  imageCount: number
  onDraft: (draft: string) => void
  onSave: () => void
  onCancel: () => void
}

/** Changes the words of a message that waits; its quote and images stay. */
export function WaitingEditor({ text, draft, imageCount, onDraft, onSave, onCancel }: Props) {
  const tr = useTr()
  const { quote } = parseQuotedText(text)
  const hasMore = imageCount > 0 || !isBlank(resentText(text, '', false))
  const field = useRef<HTMLTextAreaElement>(null)
  useFittedHeight(field, draft)
  useEffect(() => {
    const { value } = field.current!
    field.current!.focus()
    field.current!.setSelectionRange(value.length, value.length)
  }, [])
  return (
    <div className={styles.editor}>
      <QuoteBar quote={quote} />
      <textarea
        ref={field}
        rows={1}
        aria-label={tr('编辑')}
        className={styles.field}
        value={draft}
        onChange={(event) => onDraft(event.currentTarget.value)}
      />
      <div ref={keepFree} className={styles.state}>
        {tr('排队中')}
        {imageCount > 0 && ` · 📷 ×${imageCount}${tr('(图片保留)')}`}
        <Button size="small" onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button size="small" kind="primary" disabled={isBlank(draft) && !hasMore} onClick={onSave}>
          {tr('保存')}
        </Button>
      </div>
    </div>
  )
}
