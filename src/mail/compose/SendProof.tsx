import type { MailDraftText } from '../engine/mailRecords.ts'
import styles from './SendProof.module.css'

/** What is about to be sent, and to whom. */
export const SendProof = ({ draft: { to, subject, body } }: { draft: MailDraftText }) => (
  <div className={styles.proof}>
    <div>{to}</div>
    <div className={styles.subject}>{subject}</div>
    <div>{body}</div>
  </div>
)
