import { useTr } from '#i18n/locale.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import styles from './message.module.css'

/** The earlier message that a message refers to. */
export function QuoteBar({ quote }: { quote?: Quote }) {
  const tr = useTr()
  return (
    quote && (
      <p className={styles.quote}>
        {quote.role === 'user' ? tr('我') : 'Tovra'}: {quote.text}
      </p>
    )
  )
}
