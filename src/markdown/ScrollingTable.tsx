import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './markdown.module.css'

interface Props {
  children: ReactNode
  /** Without a surface of its own, as in a bubble. */
  plain?: boolean
}

export function ScrollingTable({ children, plain }: Props) {
  const tr = useTr()
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls
    <section className={styles.table} data-plain={plain} aria-label={tr('表格')} tabIndex={0}>
      {children}
    </section>
  )
}
