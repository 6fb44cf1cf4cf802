/*
 * Keeps a list of notices for each account, hands them out in pages and signals new ones through
 * the relay. The signal names only the chat; the notice itself is fetched from the endpoint with
 * the last seq already seen.
 */
import type { Account } from '../../core/account.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { digits, object } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

export interface Notice {
  kind: 'approval' | 'mention' | 'reply'
  conv: string
  origin?: { kind: 'group-workbench-task' }
}

/**
 * A page holds the oldest unseen first: with 250 notices, since 0 gives 1 to 100, and since 100
 * gives the next hundred.
 */
const mostInPage = 100

const noticesOf = stateOf((_: Account): (Notice & { seq: number })[] => [])

export const noticeEndpoints: Endpoints = {
  'GET /app/im/results/notifications': signedIn(
    { query: object({ since: digits }) },
    ({ account, query: { since } }) => ({
      notifications: noticesOf(account)
        .filter(({ seq }) => seq > since)
        .slice(0, mostInPage),
    }),
  ),
}

/** Tells somebody that a result or a task waits for them, wherever their phones are. */
export function notice(world: World, username: string | undefined, { conv, kind, origin }: Notice) {
  const account = world.accounts.get(username ?? '')
  // A name that is missing or has no account is passed over in silence, so callers needn't check
  // it.
  if (!account) return
  const notices = noticesOf(account)
  // The seq follows from the length, starting at 1. It stays unique and rising only as long as
  // nothing is removed from the list.
  notices.push({ seq: notices.length + 1, kind, conv, ...(origin && { origin }) })
  // Sent after storing, so that a fetch it sets off finds the notice.
  world.relay.push(account, { t: 'im', event: 'result-notification', conv })
}

export const originOf = (cardId: string): Pick<Notice, 'origin'> =>
  cardId.startsWith('wb-') ? { origin: { kind: 'group-workbench-task' } } : {}
