import type { ReactNode } from 'react'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import type { Organisation } from '../Organisation.ts'
import styles from './OaPageHeader.module.css'

interface Props {
  title: string
  organisation: Pick<Organisation, 'ctl' | 'id'>
  back: () => void
  /** There are other organisations to choose from. */
  switchOrg?: () => void
  /** Buttons at the right end. */
  children?: ReactNode
}

/** The head of a page about one organisation, whose name leads to the others. */
export function OaPageHeader({ title, organisation, back, switchOrg, children }: Props) {
  const { orgs } = useOaOrgs(organisation.ctl)
  return (
    <PageHeader
      title={title}
      onBack={back}
      note={
        <button type="button" className={styles.organisation} disabled={!switchOrg} onClick={switchOrg}>
          <span className={styles.name}>{orgs.find(({ id }) => id === organisation.id)?.name}</span>
          {switchOrg && <Icon name="chevronDown" size={12} />}
        </button>
      }
      actions={children}
    />
  )
}
