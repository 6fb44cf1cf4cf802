import type { ComponentProps } from 'react'
import { FadingRow } from './FadingRow.tsx'
import styles from './Strip.module.css'

/** A row of chips that reaches to the edges of its page. */
export const Strip = (props: Omit<ComponentProps<'div'>, 'className' | 'style' | 'ref'>) => (
  <FadingRow {...props} className={styles.strip} />
)
