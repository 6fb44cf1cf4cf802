/*
 * Pages through an account's attentions by their position, and accepts an iPhone's push token
 * without keeping it.
 */
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { digits, object, oneOf, text } from '../../core/shape.ts'

const mostOnAPage = 100

export const attentionEndpoints: Endpoints = {
  /** What a phone missed since it last asked. */
  'GET /app/attentions': signedIn(
    { query: object({ after: digits, limit: digits }) },
    ({ account, query }) => {
      const from = Number(query.after)
      // With 250 attentions, after 0 and limit 500 end at 100. After 300 ends at 250: the page is
      // empty, and the answer repeats 300, so the position never moves back.
      const nextAfter = Math.min(from + Math.min(Number(query.limit), mostOnAPage), account.attentions.length)
      const records = account.attentions.slice(from, nextAfter)
      return {
        records: records.map((attention) => ({ t: 'attention', attention })),
        nextAfter: Math.max(from, nextAfter),
        hasMore: nextAfter < account.attentions.length,
      }
    },
  ),

  /** Where an iPhone can be notified. */
  'POST /app/im/push/ios': signedIn(
    { body: object({ token: text, bundleId: text, capabilities: object({ privateIm: oneOf(true) }) }) },
    () => undefined,
  ),
}
