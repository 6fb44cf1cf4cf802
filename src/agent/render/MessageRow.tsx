import type { ReactNode } from 'react'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import styles from './message/message.module.css'

interface Props {
  /** What the row draws. */
  record: unknown
  /** Its place in the whole transcript, by which the navigator finds it. */
  mi?: number
  children: ReactNode
}

/** The place of one message in a thread. */
export const MessageRow = ({ record, mi, children }: Props) => (
  <article className={`${mi === undefined ? '' : 'msg-mi '}${styles.message}`} data-mi={mi}>
    <RowBoundary record={record}>{children}</RowBoundary>
  </article>
)
