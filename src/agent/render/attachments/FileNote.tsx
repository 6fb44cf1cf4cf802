import styles from './attachments.module.css'

/** What became of a tap on a file. */
export const FileNote = ({ children }: { children: string | undefined }) =>
  children && (
    <p role="status" className={styles.note}>
      {children}
    </p>
  )
