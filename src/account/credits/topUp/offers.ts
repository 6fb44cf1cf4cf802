import type { Locale } from '#i18n/locale.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'

/** A package that the relay sells. */
export interface CreditTier {
  id: string
  credits: number
  /** What comes on top, in percent. */
  bonusPct: number
  /** The price for WeChat Pay, in yuan. */
  amountRmb?: number
  /** The price for cards, ready or to be put together. */
  priceText?: string
  priceCents?: number
  currency?: string
}

/** A package that the App Store sells, with the price that it names. */
export interface CreditProduct {
  id: string
  credits: number
  displayPrice: string
}

function readOffer(value: unknown) {
  const { id, credits, ...more } = isRecord(value) ? value : {}
  const offer = { id: filledText(id), credits: finiteNumber(credits) }
  return offer.id && offer.credits !== undefined ? { id: offer.id, credits: offer.credits, more } : undefined
}

export const readTiers = (rows: unknown): CreditTier[] =>
  readRows(rows, (row) => {
    const offer = readOffer(row)
    if (!offer) return
    const { id, credits, more } = offer
    const { bonusPct, amountRmb, priceText, priceCents, currency } = more
    return {
      id,
      credits,
      bonusPct: finiteNumber(bonusPct) ?? 0,
      amountRmb: finiteNumber(amountRmb),
      priceText: filledText(priceText),
      priceCents: finiteNumber(priceCents),
      currency: filledText(currency),
    }
  })

/** What the relay credits for, in its order, as far as the App Store has a price for it. */
export function pricedProducts(listed: unknown, priced: readonly { id: string; displayPrice: string }[]) {
  const prices = new Map(priced.map(({ id, displayPrice }) => [id, displayPrice]))
  return readRows(listed, readOffer).flatMap(({ id, credits }): CreditProduct[] => {
    const displayPrice = prices.get(id)
    return displayPrice === undefined ? [] : [{ id, credits, displayPrice }]
  })
}

export const productIds = (listed: unknown) => readRows(listed, readOffer).map(({ id }) => id)

/** The price of a package for those who pay by card. */
export function tierPriceText(
  { priceText, priceCents = 0, currency = 'CNY' }: Pick<CreditTier, 'priceText' | 'priceCents' | 'currency'>,
  locale: Locale,
) {
  if (priceText) return priceText
  const amount = priceCents / 100
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency }).format(amount)
  } catch {
    return `¥${amount}`
  }
}

const mostBoards = 4

/** How high the picture of an offer is stacked: the more credits among the others, the higher. */
export function boardsOf(credits: number, offers: readonly { credits: number }[]) {
  const smaller = new Set(offers.map((offer) => offer.credits).filter((amount) => amount < credits))
  return Math.min(smaller.size + 1, mostBoards)
}
