import type { ComponentProps } from 'react'
import styles from './FadingRow.module.css'
import { markSidewaysOverflow } from './sidewaysOverflow.ts'

/** A row that scrolls sideways and fades out where it goes on. */
export const FadingRow = ({ className, ...props }: Omit<ComponentProps<'div'>, 'style' | 'ref'>) => (
  <div {...props} ref={markSidewaysOverflow} className={`${styles.row} ${className}`} />
)
