import type { Translate } from '#shared/text/translate.ts'
import type { ReferralLedgerRow, ReferralSummary } from './referralRecords.ts'

interface DisplayCurrency {
  currency: string
  /** How many yuan one unit of it is worth. */
  cnyPerUnit: number
}

const referralCurrencySymbols: ReadonlyMap<string, string> = new Map([
  ['gbp', '£'],
  ['usd', '$'],
  ['eur', '€'],
  ['hkd', 'HK$'],
  ['jpy', '¥'],
  ['aud', 'A$'],
  ['cad', 'CA$'],
  ['sgd', 'S$'],
])

const symbolOf = (currency: string) => {
  const code = currency.trim().toLowerCase()
  return referralCurrencySymbols.get(code) ?? `${code.toUpperCase()} `
}

/** Hundredths as a price with two decimals, put together without a fraction. */
const priceOf = (hundredths: number) =>
  `${Math.floor(hundredths / 100)}.${String(hundredths % 100).padStart(2, '0')}`

/** An amount in fen as it is shown: in yuan, or for readers of English in a currency that the relay names. */
export function formatReferralAmount(
  cents: number,
  { zh = true, fx }: { zh?: boolean; fx?: DisplayCurrency } = {},
) {
  const fen = Number.isFinite(cents) ? cents : 0
  const sign = fen < 0 ? '-' : ''
  const shown = zh || !fx || !(fx.cnyPerUnit > 0) ? undefined : fx
  const hundredths = Math.round(Math.abs(fen) / (shown?.cnyPerUnit ?? 1))
  return `${sign}${shown ? symbolOf(shown.currency) : '¥'}${priceOf(hundredths)}`
}

export function referralFx(summary: Pick<ReferralSummary, 'currency' | 'cnyPerUnit'> | undefined) {
  const { currency, cnyPerUnit = 0 } = summary ?? {}
  return currency && cnyPerUnit > 0 ? { currency, cnyPerUnit } : undefined
}

export const referralRedeemableCredits = (balanceCents: number, creditsPerYuan: number) =>
  [balanceCents, creditsPerYuan].every((value) => Number.isFinite(value) && value > 0)
    ? Math.floor((balanceCents * creditsPerYuan) / 100)
    : 0

export const hasRedeemableEarnings = (
  summary: Pick<ReferralSummary, 'balanceCents' | 'creditsPerYuan'> | undefined,
) => summary !== undefined && referralRedeemableCredits(summary.balanceCents, summary.creditsPerYuan) >= 1

export const formatWholeCredits = (credits: number) =>
  (Number.isFinite(credits) ? Math.round(credits) : 0).toLocaleString('en-US')

/** What a row of the earnings was for. */
export function referralLedgerText(row: ReferralLedgerRow, tr: Translate) {
  if (row.kind === 'redeem') return row.note ?? tr('兑换积分')
  return `${row.fromUsername ?? tr('下级用户')} ${tr('充值')} ¥${row.baseRmb} · ${row.ratePct}%`
}

/** Whether the way to the programme is shown; an iPhone shows it only once the relay has allowed it. */
export const referralEntryVisible = (
  isIos: boolean,
  summary: Pick<ReferralSummary, 'enabled' | 'iosVisible'> | undefined,
) => (summary ? summary.enabled && (!isIos || summary.iosVisible) : !isIos)
