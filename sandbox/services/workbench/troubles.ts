import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit } from '../../core/endpoint.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, object, optional } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

/** What goes wrong with an account's questions about workbenches. */
const troublesOf = stateOf((_: Account) => ({
  failingReads: 0,
  failingWrites: 0,
  lostAnswers: 0,
  delayMs: 0,
}))

/** The same endpoints, with whatever trouble an order has brought about. */
export const withTroubles = (endpoints: Endpoints): Endpoints =>
  Object.fromEntries(
    Object.entries(endpoints).map(([name, endpoint]) => [
      name,
      {
        ...endpoint,
        async answer(visit: SignedInVisit) {
          const troubles = troublesOf(visit.account)
          if (troubles.delayMs > 0) await visit.world.clock.wait(troubles.delayMs)
          const isRead = name.startsWith('GET ')
          const isLost = !isRead && troubles.lostAnswers > 0
          const which = isRead ? 'failingReads' : isLost ? 'lostAnswers' : 'failingWrites'
          if (troubles[which] === 0) return endpoint.answer(visit as never)
          troubles[which]--
          if (isLost) await endpoint.answer(visit as never)
          throw new Decline(503, visit.say('服务器忙，请稍后再试', 'The server is busy. Try again later.'))
        },
      },
    ]),
  )

export const troubleOrders: Orders = {
  /**
   * Lets the next questions or orders about workbenches fail, the latter also after they were carried out, or all of
   * them take their time.
   */
  workbenchTrouble: order(
    object({
      ...whose,
      failingReads: optional(count),
      failingWrites: optional(count),
      lostAnswers: optional(count),
      delayMs: optional(count),
    }),
    ({ account, ...troubles }, world) => {
      Object.assign(troublesOf(accountOf(world, account)), troubles)
    },
    {
      'Next workbench read fails': { failingReads: 1 },
      'Next workbench order fails': { failingWrites: 1 },
      'Next workbench answer gets lost': { lostAnswers: 1 },
      'Slow workbench': { delayMs: 4000 },
      'Quick workbench': { delayMs: 0, failingReads: 0, failingWrites: 0, lostAnswers: 0 },
    },
  ),
}
