/*
 * Lets a signed-in account list its delegations, look at one and stop tracking it. Lookups by id
 * search only the visitor's own account, so a delegation of another account gets the same 404 as
 * an unknown id.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { digits, object, ShapeError } from '../../core/shape.ts'
import { delegationsOf, isUnderWay, report } from './state.ts'

const most = 100

function delegationOf({ account, path }: SignedInVisit<unknown, unknown>) {
  const delegation = delegationsOf(account).find(({ id }) => id === path.id)
  if (!delegation) throw new Decline(404, 'delegation not found')
  return delegation
}

export const delegationEndpoints: Endpoints = {
  'GET /app/delegations': signedIn({ query: object({ limit: digits }) }, ({ account, query: { limit } }) => {
    if (limit < 1 || limit > most) throw new ShapeError(`query.limit must be 1 to ${most}`)
    return { delegations: delegationsOf(account).slice(0, limit) }
  }),

  'GET /app/delegations/:id': signedIn({}, (visit) => ({ delegation: delegationOf(visit) })),

  /** Nobody waits for it any longer; the colleague isn't told. */
  'POST /app/delegations/:id/close-tracking': signedIn({}, (visit) => {
    const delegation = delegationOf(visit)
    // Has to come before report, which silently ignores a delegation that has ended; without it a
    // second close would look like a success.
    if (!isUnderWay(delegation))
      throw new Decline(409, visit.say('这条委派已经结束', 'This delegation is over'), 'delegation_over')
    // The colleague's turn isn't halted, but what carryOut reports afterwards no longer changes
    // this record.
    report(delegation, { status: 'failed', outcome: 'interrupted' })
    return { delegation }
  }),
}
