import type { ReactNode } from 'react'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import styles from './MeSubpage.module.css'

interface Props {
  title: string
  onBack: () => void
  children: ReactNode
}

/** A page with a form, reached from the list of settings. */
export const MeSubpage = ({ title, onBack, children }: Props) => (
  <div className={styles.page}>
    <PageHeader title={title} onBack={onBack} />
    <div className={styles.content}>{children}</div>
  </div>
)
