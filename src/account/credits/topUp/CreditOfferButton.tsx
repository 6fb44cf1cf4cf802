import { useLocale, useTr } from '#i18n/locale.ts'
import { ComputeStackArt } from './ComputeStackArt.tsx'
import styles from './CreditOfferButton.module.css'

interface Props {
  credits: number
  /** What comes on top, in percent. */
  bonusPct?: number
  price: string
  /** How high its picture is stacked. */
  boards: number
  /** It is being paid for. */
  busy: boolean
  disabled: boolean
  onBuy: () => void
}

/** A package of credits; a tap on it pays. */
export function CreditOfferButton({ credits, bonusPct = 0, price, boards, busy, disabled, onBuy }: Props) {
  const tr = useTr()
  const locale = useLocale()
  return (
    <button
      type="button"
      className={styles.offer}
      data-once
      disabled={disabled}
      aria-busy={busy || undefined}
      onClick={onBuy}
    >
      <ComputeStackArt boards={boards} />
      {bonusPct > 0 && <span className={styles.bonus}>+{bonusPct}%</span>}
      <span className={styles.credits}>
        {credits.toLocaleString(locale)} <small>{tr('积分')}</small>
      </span>
      <span className={styles.price}>{busy ? tr('处理中…') : price}</span>
    </button>
  )
}
