import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { markSidewaysOverflow } from '#ui/kit/sidewaysOverflow.ts'
import styles from './markdown.module.css'

interface Props {
  children: ReactNode
  /** Without a surface of its own, as in a bubble. */
  plain?: boolean
}

/** Fades out where it goes on, so that "15" isn't read where "15,000" is written. */
export function ScrollingTable({ children, plain }: Props) {
  const tr = useTr()
  return (
    <section
      ref={markSidewaysOverflow}
      className={styles.table}
      data-plain={plain}
      aria-label={tr('表格')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has to reach what scrolls
      tabIndex={0}
    >
      {children}
    </section>
  )
}
