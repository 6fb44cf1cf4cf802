import { QuotePreview } from '#composer/quotes/QuotePreview.tsx'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { readQuote } from '#shared/im/quotes.ts'
import { useIm } from '../../Im.ts'
import { MessageBody } from './bodies/MessageBody.tsx'
import styles from './MessageRow.module.css'
import { SenderFace } from './SenderFace.tsx'
import { SenderLine } from './SenderLine.tsx'

/** One message in a forwarded record. */
export function RecordItemRow({ item }: { item: ImMessage }) {
  const { ctl } = useIm()
  const { displayNameOf } = usePeopleNames(ctl)
  const quote = readQuote(item.quote)
  return (
    <div className={styles.row}>
      <SenderFace message={item} />
      <div className={styles.body}>
        <SenderLine message={item} />
        <MessageBody message={item} />
        {quote && (
          <div className={styles.quote}>
            <QuotePreview ctl={ctl} quote={quote} nameOf={displayNameOf} />
          </div>
        )}
        {item.at > 0 && <div className={styles.stamp}>{formatChatTime(item.at, true)}</div>}
      </div>
    </div>
  )
}
