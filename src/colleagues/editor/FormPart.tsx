/*
 * Groups fields in a section that takes its accessible name from its heading, tied together by a
 * generated id.
 */
import { type ReactNode, useId } from 'react'
import styles from './ColleagueEditor.module.css'

/** Fields that belong together, below their head. */
export function FormPart({ title, children }: { title: string; children: ReactNode }) {
  const id = useId()
  return (
    <section aria-labelledby={id} className={styles.part}>
      <h3 id={id}>{title}</h3>
      {children}
    </section>
  )
}
