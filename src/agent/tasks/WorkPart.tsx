/*
 * Lays out one titled section of a sheet, with an optional note and action in its head, and leaves
 * what the body shows to the caller.
 */
import type { ReactNode } from 'react'
import styles from './work.module.css'

interface Props {
  title: ReactNode
  note?: string
  /** Stands at the end of the head. */
  action?: ReactNode
  children: ReactNode
}

export const WorkPart = ({ title, note, action, children }: Props) => (
  <section className={styles.part}>
    <header className={styles.partHead}>
      <h3>{title}</h3>
      {note && <span className={styles.note}>{note}</span>}
      {action}
    </header>
    {children}
  </section>
)
