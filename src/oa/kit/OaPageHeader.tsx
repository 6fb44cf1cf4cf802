import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import styles from './OaPageHeader.module.css'

interface Props {
  title: string
  orgName: string
  back: () => void
  /** There are other organisations to choose from. */
  switchOrg?: () => void
  /** Buttons at the right end. */
  children?: ReactNode
}

/** The head of a page about one organisation, whose name leads to the others. */
export const OaPageHeader = ({ title, orgName, back, switchOrg, children }: Props) => (
  <PageHeader
    title={title}
    onBack={back}
    note={
      <button type="button" className={styles.organisation} disabled={!switchOrg} onClick={switchOrg}>
        <span className={styles.name}>{orgName}</span>
        {switchOrg && <Icon name="chevronDown" size={12} />}
      </button>
    }
    actions={children}
  />
)
