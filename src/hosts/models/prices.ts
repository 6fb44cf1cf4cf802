import type { Translate } from '#shared/text/translate.ts'
import type { ModelCard } from './modelCards.ts'

type Price = number | undefined

const isPrice = (price: Price): price is number => price !== undefined && Number.isFinite(price) && price >= 0

export const isFreePrice = (creditsPerToken: Price) => creditsPerToken === 0

const exact = new Intl.NumberFormat('en-US', { maximumSignificantDigits: 12, useGrouping: false })
const rounded = new Intl.NumberFormat('en-US', { maximumFractionDigits: 4, useGrouping: false })

/** How many credits a thousand tokens cost; nothing for an unknown price. */
export const creditsPerThousand = (creditsPerToken: Price) =>
  isPrice(creditsPerToken) ? exact.format(creditsPerToken * 1000) : undefined

export function formatCreditPrice(creditsPerToken: Price, tr: Translate) {
  if (isFreePrice(creditsPerToken)) return tr('免费')
  const credits = creditsPerThousand(creditsPerToken)
  return credits ? `${credits} ${tr('积分/千 token')}` : tr('价格未知')
}

/** What one token costs, in few digits; but never nothing for what isn't free. */
function formatPriceNumber(price: Price) {
  if (!isPrice(price) || price === 0) return ''
  const text = rounded.format(price)
  return text === '0' ? exact.format(price) : text
}

export const priceLabel = (creditsPerToken: Price, tr: Translate) =>
  creditsPerToken === 0 ? tr('免费') : formatPriceNumber(creditsPerToken)

/** The prices of a group, from the lowest to the highest; those of offerings stand with each of them. */
export function groupPriceRange(cards: readonly ModelCard[], tr: Translate) {
  const prices = cards
    .filter(({ priced, offering }) => priced && !offering)
    .map(({ creditsPerToken }) => creditsPerToken)
    .filter(isPrice)
  if (!prices.length) return ''
  const [lowest, highest] = [Math.min(...prices), Math.max(...prices)]
  if (highest === 0) return tr('免费')
  const ends = lowest === highest ? [lowest] : [lowest, highest]
  return `${ends.map((price) => priceLabel(price, tr)).join('–')} ${tr('积分/token')}`
}

const million = 1_000_000
const mebi = 1024 ** 2

/** How much a model can keep in view: "128K", "1.5M". Both ways of counting thousands are in use. */
export function formatContextWindow(tokens: number | undefined) {
  if (!tokens || !Number.isFinite(tokens) || tokens < 0) return ''
  if (tokens >= million) {
    const count = tokens / (tokens % mebi === 0 ? mebi : million)
    return `${Math.round(count * 10) / 10}M`
  }
  const unit = tokens % 1000 !== 0 && tokens % 1024 === 0 ? 1024 : 1000
  return `${Math.round(tokens / unit)}K`
}
