import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './markdown.module.css'

export function ScrollingTable({ children }: { children: ReactNode }) {
  const tr = useTr()
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls
    <section className={styles.table} aria-label={tr('表格')} tabIndex={0}>
      {children}
    </section>
  )
}
