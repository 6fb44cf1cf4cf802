/*
 * Draws one message inside a forwarded record with the same face, name line and body parts as the
 * thread, but without what needs a live chat, such as receipts, reactions or selection. The quote
 * stands below the body if there is one, and the time only if the item carries one above 0.
 */
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { readQuote } from '#shared/im/quotes.ts'
import { useToday } from '#ui/useToday.ts'
import { MessageBody } from './bodies/MessageBody.tsx'
import styles from './ImMessageRow.module.css'
import { QuoteOf } from './QuoteOf.tsx'
import { SenderFace } from './SenderFace.tsx'
import { SenderLine } from './SenderLine.tsx'
import { useWriterName } from './useWriterName.ts'

/** One message in a forwarded record. */
export function RecordItemRow({ item }: { item: ImMessage }) {
  // Worked out once here, so that the face and the name line call the writer the same.
  const name = useWriterName(item)
  const today = useToday()
  const quote = readQuote(item.quote)
  return (
    <div className={styles.row}>
      <SenderFace message={item} name={name} />
      <div className={styles.body}>
        <SenderLine message={item} name={name} />
        <MessageBody message={item} />
        {quote && (
          <div className={styles.quote}>
            <QuoteOf quote={quote} />
          </div>
        )}
        {item.at > 0 && <div className={styles.stamp}>{formatChatTime(item.at, true, today)}</div>}
      </div>
    </div>
  )
}
