import { useTr } from '#i18n/locale.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import styles from './message.module.css'
import { quoteLine } from './quoteLine.ts'

/** The earlier message that a message refers to. */
export function QuoteBar({ quote }: { quote?: Quote }) {
  const tr = useTr()
  return quote && <p className={styles.quote}>{quoteLine(quote, tr)}</p>
}
