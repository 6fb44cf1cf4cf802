import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { Organisation } from '../Organisation.ts'
import styles from './OrgName.module.css'

interface Props {
  organisation: Pick<Organisation, 'ctl' | 'id'>
  /** There are others to choose from. */
  onSwitch?: (() => void) | undefined
}

/** The name of an organisation at the head of a page, which leads to the others. */
export function OrgName({ organisation, onSwitch }: Props) {
  const name = useOaOrgs(organisation.ctl).orgs.find(({ id }) => id === organisation.id)?.name ?? ''
  if (!onSwitch) return name
  return (
    <button type="button" className={styles.name} aria-haspopup="dialog" onClick={onSwitch}>
      <span>{name}</span>
      <Icon name="chevronDown" size={16} />
    </button>
  )
}
