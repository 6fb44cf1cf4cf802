/*
 * Draws one row for an invited friend and one for an entry of the earnings, both on the shared
 * `Row` and with dates in the user's locale. A ledger amount arrives already written, because its
 * currency depends on the summary that the page holds.
 */
import { type Locale, useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Row } from '#ui/kit/Row.tsx'
import styles from './ReferralPage.module.css'
import { referralLedgerText } from './referralAmounts.ts'
import type { ReferralInvitee, ReferralLedgerRow } from './referralRecords.ts'

/**
 * `at` is in milliseconds; seconds would show as a day in January 1970.
 */
const dateOf = (at: number, locale: Locale) => new Date(at).toLocaleDateString(locale)
const timeOf = (at: number, locale: Locale) =>
  new Date(at).toLocaleString(locale, { dateStyle: 'short', timeStyle: 'short' })

export function InviteeRow({ invitee }: { invitee: ReferralInvitee }) {
  const tr = useTr()
  const locale = useLocale()
  // An empty `username` stands for an account that is gone: the avatar gets "?" and the title says
  // so. What was recharged stays in yuan in every language.
  const { username, at, rechargedRmb } = invitee
  return (
    <Row
      leading={<Avatar name={username || '?'} account={username} size={36} />}
      title={username || <span className={styles.out}>{tr('(已注销)')}</span>}
      note={`${dateOf(at, locale)} ${tr('注册')}`}
      value={
        rechargedRmb > 0 ? (
          <span className={styles.amount}>
            {tr('充值')} ¥{rechargedRmb}
          </span>
        ) : (
          tr('未充值')
        )
      }
    />
  )
}

interface LedgerProps {
  row: ReferralLedgerRow
  /** The amount as it is written. */
  amount: string
}

export function LedgerRow({ row, amount }: LedgerProps) {
  const tr = useTr()
  const locale = useLocale()
  // Decides the colour and the plus sign. A negative amount already carries its minus, as in
  // "-$0.01", so nothing is put before it.
  const isOut = row.amountCents < 0
  // The icon follows the kind of the entry, not its sign. `data-out` becomes undefined for other
  // kinds, which leaves the attribute out.
  const isRedeemed = row.kind === 'redeem'
  return (
    <Row
      leading={
        <span className={styles.sign} data-out={isRedeemed || undefined}>
          <Icon name={isRedeemed ? 'arrowUp' : 'plus'} size={18} full />
        </span>
      }
      title={referralLedgerText(row, tr)}
      note={timeOf(row.createdAt, locale)}
      value={
        <span className={isOut ? styles.out : styles.amount}>
          {isOut ? '' : '+'}
          {amount}
        </span>
      }
    />
  )
}
