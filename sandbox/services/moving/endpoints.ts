/*
 * Lets the two people of a hand-over list it, read it and end it from the app. Both the sender and
 * the recipient may look, but only the sender cancels and only the recipient declines. Accepting
 * isn't done here.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { handoversOf } from './handovers.ts'

/**
 * An unknown id and a hand-over between other people give the same 404.
 */
function find({ account, path, say, world }: SignedInVisit<unknown, unknown>) {
  const handover = handoversOf(world).get(path.id!)
  const role = handover?.roleOf(account)
  if (!handover || !role) throw new Decline(404, say('没有这个转交', 'No such handover'), 'handover_unknown')
  return { handover, role }
}

/** Ends one that isn't past the point of no return, by whoever may. */
const ending = (own: 'recipient' | 'sender', state: 'cancelled' | 'declined') =>
  signedIn({}, (visit) => {
    // The checks go from 404 for no such hand-over, through 403 for the wrong side, to 409 for one
    // that is already committing or over.
    const { handover, role } = find(visit)
    if (role !== own) throw new Decline(403, visit.say('不是你的转交', 'Not yours to end'), 'handover_role')
    if (!handover.isOpen)
      throw new Decline(409, visit.say('转交已经不能撤回', 'Too late to end this'), 'handover_state')
    handover.end(state)
    return { handover: handover.row() }
  })

export const handoverEndpoints: Endpoints = {
  'GET /app/colleague-handovers': signedIn({}, ({ account, world }) => ({
    accountId: account.id,
    handovers: [...handoversOf(world).values()]
      .filter((handover) => handover.roleOf(account))
      .map((handover) => handover.row())
      .reverse(),
  })),

  'GET /app/colleague-handovers/:id': signedIn({}, (visit) => {
    const { handover, role } = find(visit)
    return { handover: handover.row(), viewerRole: role }
  }),

  'POST /app/colleague-handovers/:id/cancel': ending('sender', 'cancelled'),
  'POST /app/colleague-handovers/:id/decline': ending('recipient', 'declined'),
}
