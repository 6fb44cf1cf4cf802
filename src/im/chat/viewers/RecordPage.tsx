/*
 * Lists the messages of a forwarded record on a page of its own. A record within it opens as a
 * further page through the context, so that going back leads through the outer ones.
 */
import { useVisit } from '../ChatContext.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import { ChatSubpage } from '../page/ChatSubpage.tsx'
import { RecordContext } from '../rows/RecordContext.ts'
import { RecordItemRow } from '../rows/RecordItemRow.tsx'
import { recordItems } from '../rows/recordItems.ts'
import styles from './RecordPage.module.css'

/** Messages that were forwarded as one. */
export function RecordPage({ page: { depth, message, record }, onBack }: ChatPageProps<'record'>) {
  const { pages } = useVisit()
  // Each page counts one deeper than the one it was opened from: from depth 1 the inner record
  // gets 2.
  return (
    <RecordContext value={(inner) => pages.open({ kind: 'record', depth: depth + 1, ...inner })}>
      <ChatSubpage title={record.title} onBack={onBack}>
        <div className={`chat-scale ${styles.list}`}>
          {recordItems(record, message).map((item) => (
            <RecordItemRow key={item.id} item={item} />
          ))}
        </div>
      </ChatSubpage>
    </RecordContext>
  )
}
