import type { ReactNode } from 'react'
import { Icon } from '../icons/Icon.tsx'
import { tellNews } from '../tellNews.ts'
import styles from './Notice.module.css'

interface Props {
  tone?: 'info' | 'success' | 'warning' | 'danger'
  children: ReactNode
}

/** A line that tells the outcome of something within a page or form. */
export const Notice = ({ tone = 'info', children }: Props) => (
  <div
    ref={tellNews}
    className={styles.notice}
    data-tone={tone}
    role={tone === 'danger' ? 'alert' : 'status'}
  >
    {tone === 'success' && <Icon name="check" size={16} full />}
    {tone === 'warning' && <Icon name="warn" size={16} full />}
    {children}
  </div>
)
