import type { ReactNode } from 'react'
import { Icon } from '../icons/Icon.tsx'
import { tellOverDialogs } from '../layers/coverForReaders.ts'
import styles from './Notice.module.css'

interface Props {
  tone?: 'info' | 'success' | 'warning' | 'danger'
  children: ReactNode
}

/** A line that tells the outcome of something within a page or form. */
export const Notice = ({ tone = 'info', children }: Props) => (
  <div
    // It may come with the end of the dialog in which something was done.
    ref={tone === 'success' ? tellOverDialogs : undefined}
    className={styles.notice}
    data-tone={tone}
    role={tone === 'danger' ? 'alert' : 'status'}
  >
    {tone === 'success' && <Icon name="check" size={16} full />}
    {tone === 'warning' && <Icon name="warn" size={16} full />}
    {children}
  </div>
)
