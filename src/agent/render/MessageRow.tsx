import type { ReactNode } from 'react'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import styles from './message/message.module.css'

interface Props {
  /** What the row draws. */
  record: unknown
  /** Who wrote it; a line between the messages has nobody. */
  author?: string | undefined
  /** Its place in the whole transcript, by which the navigator finds it. */
  mi?: number
  children: ReactNode
}

/** The place of one message in a thread. */
export const MessageRow = ({ record, author, mi, children }: Props) => (
  <article
    aria-label={author}
    className={`${mi === undefined ? '' : 'msg-mi '}${styles.message}`}
    data-mi={mi}
  >
    <RowBoundary record={record}>{children}</RowBoundary>
  </article>
)
