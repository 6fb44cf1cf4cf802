import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import styles from './MailPageHeader.module.css'

interface Props {
  title: string
  /** Says where the way back leads, or that it drops something. */
  back: string
  /** It leads to the page below; else it only closes this one. */
  returns?: boolean
  onBack: () => void
  /** Buttons at the right end. */
  actions?: ReactNode
}

/** The head of a mail that is read or written: the way back in words, the title in the middle. */
export const MailPageHeader = ({ title, back, returns, onBack, actions }: Props) => (
  <PageHeader
    actions={actions}
    leading={
      <button type="button" className={styles.back} data-returns={returns || undefined} onClick={onBack}>
        {returns && <Icon name="chevronLeft" size={26} />}
        {back}
      </button>
    }
    title={
      <span className={styles.place}>
        <span className={styles.title}>{title}</span>
      </span>
    }
  />
)
