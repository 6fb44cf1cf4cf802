/*
 * Writes a credit figure and, unless the row is a metered service, its token count beside it, both
 * through the number format that the caller hands in.
 */
import { useTr } from '#i18n/locale.ts'
import type { UsageTotals } from '#shared/models/usage.ts'
import styles from './UsageAmounts.module.css'
import type { UsageFormat } from './usageFormat.ts'

interface Props {
  usage: UsageTotals
  format: UsageFormat
  /** Tokens say nothing about it. */
  service?: boolean
}

export function UsageAmounts({ usage, format, service }: Props) {
  const tr = useTr()
  return (
    <span className={styles.amounts}>
      <b>{format.number(usage.credits)}</b> {tr('积分')}
      {!service && <small>{format.number(usage.tokens)} tokens</small>}
    </span>
  )
}
