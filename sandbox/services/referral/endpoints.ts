/*
 * Shows an account its referral terms, earnings, invited friends and ledger, and redeems its
 * balance. The first route gives totals and the first page of both lists; two others give further
 * rows by offset and limit.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { digits, object } from '../../core/shape.ts'
import { earningsOf, redeemAll, referralOf } from './state.ts'

const pageSize = 30
const page = object({ offset: digits, limit: digits })

export const referralEndpoints: Endpoints = {
  'GET /app/referral/me': signedIn({}, ({ account, origin }) => {
    // The full lists are taken out so that they don't slip into the answer with the terms. Of 42
    // invited friends, 30 are sent here, and the other 12 start at offset 30.
    const { invited, ledger, ...terms } = referralOf(account)
    return {
      ...terms,
      ...earningsOf(account),
      link: `${origin}/r/${encodeURIComponent(account.name)}`,
      currency: 'usd',
      cnyPerUnit: 7.2,
      invitedCount: invited.length,
      ledgerCount: ledger.length,
      invited: invited.slice(0, pageSize),
      ledger: ledger.slice(0, pageSize),
    }
  }),

  'GET /app/referral/invited': signedIn({ query: page }, ({ account, query: { offset, limit } }) => ({
    rows: referralOf(account).invited.slice(offset, offset + limit),
  })),

  'GET /app/referral/ledger': signedIn({ query: page }, ({ account, query: { offset, limit } }) => ({
    rows: referralOf(account).ledger.slice(offset, offset + limit),
  })),

  'POST /app/referral/redeem': signedIn({}, ({ account, say }) => {
    // Zero means that nothing was changed. A second redemption right after the first ends here.
    const credits = redeemAll(account)
    if (credits === 0) throw new Decline(409, say('没有可兑换的收益', 'There is nothing to redeem'))
    return { credits }
  }),
}
