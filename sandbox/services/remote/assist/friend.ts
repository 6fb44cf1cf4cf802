import type { Account } from '../../../core/account.ts'
import { personOf } from '../../../core/cast.ts'
import { ShapeError } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import type { Assistance } from './Assistance.ts'

const thinkingMs = 8000
const connectingMs = 4000

const sharedBy = ({ computers }: Account) =>
  computers.find(({ client, online, platform }) => online && client === 'desktop' && platform !== 'linux')

/** The friend agrees, with a computer of theirs when they are asked for one. */
export function acceptAsFriend(assistance: Assistance) {
  const { direction, friend } = assistance.offer
  const computer = direction === 'request' ? sharedBy(friend) : assistance.computer
  if (!computer) throw new ShapeError(`${friend.name} has no computer that is on`)
  assistance.accept(computer)
}

/** Whoever lives here only in name accepts, and uses the computer that was offered. */
export async function letFriendAnswer(world: World, assistance: Assistance) {
  const { direction, friend } = assistance.offer
  const isPlayed = () => personOf(friend.name) && world.relay.phonesOf(friend).length === 0
  await world.clock.wait(thinkingMs)
  if (!isPlayed() || assistance.state !== 'pending') return
  if (direction === 'request' && !sharedBy(friend)) return assistance.finish('declined')
  acceptAsFriend(assistance)
  if (direction === 'request') return
  await world.clock.wait(connectingMs)
  if (assistance.isAgreed) assistance.connected()
}
