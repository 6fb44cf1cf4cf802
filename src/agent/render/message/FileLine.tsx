import { attachmentDisplayName } from '#shared/transcript/attachments.ts'
import { Glyph } from '#ui/Glyph.tsx'
import styles from './message.module.css'

/** Names a file that belongs to a message. */
export const FileLine = ({ entry, size }: { entry: string; size?: string }) => (
  <p className={styles.file}>
    <Glyph char="📄" size={18} />
    <span>{attachmentDisplayName(entry)}</span>
    {size}
  </p>
)
