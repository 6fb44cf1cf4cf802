/*
 * Draws a status message with optional spinner, note and action. The text is the key of the div,
 * so new words mount a new element and the tellNews ref runs again.
 */
import type { ReactNode } from 'react'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { tellNews } from '#ui/tellNews.ts'
import styles from './CenterNotice.module.css'

interface Props {
  text: string
  note?: string
  busy?: boolean
  action?: ReactNode
}

/** One sentence in the middle of an otherwise empty screen. */
export const CenterNotice = ({ text, note, busy, action }: Props) => (
  <div key={text} ref={tellNews} className={`app ${styles.page}`} role="status">
    {busy && <Spinner size={24} />}
    <p className={styles.text}>{text}</p>
    {note && <p className={styles.note}>{note}</p>}
    {action}
  </div>
)
