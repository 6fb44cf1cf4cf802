import type { ReactNode } from 'react'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import styles from './MeSectionPage.module.css'

interface Props {
  title: string
  onBack: () => void
  /** A button at the right end of the header. */
  action?: ReactNode
  children: ReactNode
}

/** A page of cards that was opened from a list. */
export const MeSectionPage = ({ title, onBack, action, children }: Props) => (
  <div className={styles.page}>
    <PageHeader title={title} onBack={onBack} actions={action} />
    <div className={styles.content}>{children}</div>
  </div>
)
