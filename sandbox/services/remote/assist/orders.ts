/*
 * Stages assistances by order instead of through the app. One order creates an assistance that
 * comes from another account, and the other moves the account's newest one on. Both use the
 * assistances that the endpoints and frames read, so a phone can carry on from there.
 */
import { accountOf, computerOf, type Orders, order, whose } from '../../../core/order.ts'
import { object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { Assistance, assistancesOf } from './Assistance.ts'
import { acceptAsFriend } from './friend.ts'

function newest(world: World, name: string | undefined) {
  const account = accountOf(world, name)
  // A Map iterates in insertion order, so the last match is the one that was added latest.
  const assistance = [...assistancesOf(world).values()].findLast((one) => one.isOf(account))
  if (!assistance) throw new ShapeError('nobody assists anybody')
  return assistance
}

export const assistanceOrders: Orders = {
  /** Lets a friend ask the account for help, or offer it. */
  offerAssistance: order(
    object({ ...whose, from: text, direction: oneOf('invite', 'request'), device: optional(text) }),
    ({ account, device, direction, from }, world) => {
      // Here the account of the order is the friend who is asked, and the one named in from is the
      // creator.
      const creator = accountOf(world, from)
      const computer = device === undefined ? undefined : computerOf(world, from, device)
      if ((direction === 'invite') !== (computer !== undefined))
        throw new ShapeError('a device belongs to invitations')
      // letFriendAnswer isn't started, so the assistance waits for the account itself or for the
      // order below.
      return {
        id: new Assistance(world, { direction, creator, friend: accountOf(world, account), computer }).id,
      }
    },
    {
      'Lin asks for help with his Mac': { from: 'lin', direction: 'invite', device: 'pc-lin' },
      'Lin offers help': { from: 'lin', direction: 'request' },
    },
  ),

  /** What becomes of the newest assistance of the account's. */
  assistance: order(
    object({ ...whose, what: oneOf('accept', 'connect', 'decline', 'end', 'expire') }),
    ({ account, what }, world) => {
      const assistance = newest(world, account)
      // Accepting goes the same way as for a played friend, who picks a computer of their own when
      // the direction is 'request'. The remaining words are turned into states, 'expire' into
      // 'expired'.
      if (what === 'accept') acceptAsFriend(assistance)
      else if (what === 'connect') assistance.connected()
      else assistance.finish(({ decline: 'declined', end: 'ended', expire: 'expired' } as const)[what])
    },
    {
      'The assistance is accepted': { what: 'accept' },
      'The assistance is declined': { what: 'decline' },
      'The assistance ends': { what: 'end' },
      'The assistance expires': { what: 'expire' },
    },
  ),
}
