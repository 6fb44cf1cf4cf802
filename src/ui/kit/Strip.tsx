import type { ComponentProps } from 'react'
import styles from './Strip.module.css'
import { markSidewaysOverflow } from './sidewaysOverflow.ts'

/** A row of chips that scrolls sideways and fades out where it goes on. It reaches to the edges of its page. */
export const Strip = (props: Omit<ComponentProps<'div'>, 'className' | 'style' | 'ref'>) => (
  <div {...props} ref={markSidewaysOverflow} className={styles.strip} />
)
