import { quoteLine } from '#agent/render/message/quoteLine.ts'
import { keepFieldFocus } from '#composer/keepFieldFocus.ts'
import { useTr } from '#i18n/locale.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import styles from './QuotePreview.module.css'

/** What the message that is being written refers to. */
export function QuotePreview({ quote, onRemove }: { quote: Quote; onRemove: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.quote}>
      <span className={styles.text}>{quoteLine(quote, tr)}</span>
      <IconButton icon="close" label={tr('移除引用')} onMouseDown={keepFieldFocus} onClick={onRemove} />
    </div>
  )
}
