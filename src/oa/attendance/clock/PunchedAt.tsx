import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import type { Organisation } from '../../Organisation.ts'
import styles from './clock.module.css'

/** Tells whoever works for several organisations at which one a punch was made. */
export function PunchedAt({ organisation: { ctl, id } }: { organisation: Organisation }) {
  const { orgs } = useOaOrgs(ctl)
  const name = orgs.length > 1 && orgs.find((org) => org.id === id)?.name
  return name && <bdi className={styles.organisation}>{name}</bdi>
}
