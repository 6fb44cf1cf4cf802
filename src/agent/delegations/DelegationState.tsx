import { useTr } from '#i18n/locale.ts'
import {
  type DelegationStatusView,
  delegationStateText,
  delegationViewFromLookup,
  elapsedText,
} from './delegationStatus.ts'
import styles from './delegations.module.css'
import { useDelegationLookup } from './useDelegationLookup.ts'

interface Props {
  view: DelegationStatusView
  /** Leaves out how long it takes. */
  short?: boolean
}

/** How a delegation stands, in a word. */
export function DelegationState({ view, short }: Props) {
  const tr = useTr()
  const elapsed = short ? undefined : elapsedText(view)
  return (
    <span className={styles.state} data-tone={view.tone}>
      <i className={styles.dot} data-live={view.live || undefined} />
      {delegationStateText(view, tr)}
      {elapsed && <span className={styles.elapsed}>{elapsed}</span>}
    </span>
  )
}

/** How a delegation stands that a message only names; nothing until something is known of it. */
export function DelegationStateChip({ id }: { id: string }) {
  const { lookup, now } = useDelegationLookup(id)
  const view = delegationViewFromLookup(lookup, now)
  return view && <DelegationState view={view} short />
}
