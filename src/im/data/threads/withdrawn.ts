import { tr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ImQuote } from '#shared/im/quotes.ts'

const known = new WeakMap<readonly ImMessage[], ReadonlySet<number>>()

/** The places of all messages that were taken back, as far as a thread tells: also of those that it doesn't show. */
export function withdrawnIn(rows: readonly ImMessage[]): ReadonlySet<number> {
  const found = known.get(rows)
  if (found) return found
  const places = rows.flatMap(({ body, seq, type }) =>
    type === 'revoked' ? seq : type === 'revoke' ? Number(body) : [],
  )
  const withdrawn = new Set(places)
  known.set(rows, withdrawn)
  return withdrawn
}

/** What was taken back while somebody answered it isn't repeated. */
export const withoutWithdrawn = (quote: ImQuote, rows: readonly ImMessage[]): ImQuote =>
  withdrawnIn(rows).has(quote.seq) ? { seq: quote.seq, sender: quote.sender, excerpt: tr('[已撤回]') } : quote
