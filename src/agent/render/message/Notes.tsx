import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import styles from './message.module.css'

/** Something that happened between the messages. */
export const DividerLine = ({ children }: { children: ReactNode }) => (
  <p className={styles.divider}>
    <span>{children}</span>
  </p>
)

/** A turn that neither the user nor the assistant wrote. */
export function NoteCard({ title, from, text }: { title: string; from?: string; text: string }) {
  const tr = useTr()
  return (
    <section className={styles.note}>
      <h3>
        {title}
        {from && ` · ${from}`}
      </h3>
      <div className={styles.plain}>
        <LongText text={text} tr={tr} />
      </div>
    </section>
  )
}
