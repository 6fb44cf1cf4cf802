import { cards } from '../cards.ts'
import styles from './attachments.module.css'

/** Everything that goes along with a message, by its references. */
export const AttachmentCardStack = ({ entries }: { entries: readonly string[] }) =>
  entries.length > 0 && (
    <div className={styles.stack}>
      {entries.map((entry, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message may carry a file twice
        <cards.attachment key={`${index} ${entry}`} entry={entry} />
      ))}
    </div>
  )
