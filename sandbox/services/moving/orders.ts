/*
 * Lets a test or an operator play the outside events of moving: a failure on the way, an offer
 * from somebody else, and the answer to it. offerColleague stores a Handover under its offer's id,
 * and handover later picks the one stored last and ends it, fails it or accepts it. Whatever
 * cannot be carried out, such as a sender without colleagues, throws a ShapeError before anything
 * changes.
 */
import { randomUUID } from 'node:crypto'
import { accountOf, computerOf, type Orders, order, which, whose } from '../../core/order.ts'
import { object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { Handover, handoversOf } from './handovers.ts'
import { failuresOf } from './moves.ts'

const newest = (world: World) => {
  // A Map keeps the order of insertion and each hand-over has a fresh random id, so the last value
  // is the newest in the whole world, whichever account it is for.
  const handover = [...handoversOf(world).values()].at(-1)
  if (!handover) throw new ShapeError('nobody has handed a colleague over')
  return handover
}

export const movingOrders: Orders = {
  /** Lets the next move from a computer fail half-way. */
  failMove: order(object({ ...which, error: text }), ({ account, device, error }, world) => {
    // The text waits in the source computer's queue until a move from there has completed two
    // steps.
    failuresOf(computerOf(world, account, device)).push(error)
  }),

  /** Lets somebody hand one of their AI colleagues over to the account. */
  offerColleague: order(
    object({ ...whose, from: text }),
    ({ account, from }, world) => {
      const sender = accountOf(world, from)
      const source = sender.computers.find((computer) => colleaguesOf(computer).length > 0)
      if (!source) throw new ShapeError(`${from} has no AI colleague`)
      const recipient = accountOf(world, account)
      const colleague = colleaguesOf(source)[0]!
      const handover = new Handover(world, { id: randomUUID(), sender, recipient, source, colleague })
      handoversOf(world).set(handover.offer.id, handover)
      return { id: handover.offer.id }
    },
    { 'Lin hands a colleague over': { from: 'lin' } },
  ),

  /** What the other person does with the newest hand-over, or what happens to it. */
  handover: order(
    object({ ...whose, what: oneOf('accept', 'decline', 'expire', 'fail'), error: optional(text) }),
    ({ error = '传输中断', what }, world) => {
      const handover = newest(world)
      if (what === 'decline') return handover.end('declined')
      if (what === 'expire') return handover.end('expired')
      if (what === 'fail') {
        // This only notes the reason on the hand-over; unlike a decline or an expiry it does not
        // call end.
        handover.failure = error
        return
      }
      const computer = handover.offer.recipient.computers.find(({ old, online }) => online && !old)
      if (!computer) throw new ShapeError('the recipient has no computer that is on')
      handover.acceptOn(computer)
    },
    { 'The hand-over is accepted': { what: 'accept' }, 'The hand-over is declined': { what: 'decline' } },
  ),
}
