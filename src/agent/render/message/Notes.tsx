import type { ReactNode } from 'react'
import { LongText } from '#ui/LongText.tsx'
import { useTr } from '#i18n/locale.ts'
import styles from './message.module.css'

/** Something that happened between the messages. */
export const DividerLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.divider}>
    <span>{children}</span>
  </p>
)

/** A turn that neither the user nor the assistant wrote. */
export function NoteCard({ title, text }: { title?: string; text: string }) {
  const tr = useTr()
  return (
    <section className={styles.note}>
      {title && <h3>{title}</h3>}
      <div className={styles.plain}>
        <LongText text={text} tr={tr} />
      </div>
    </section>
  )
}
