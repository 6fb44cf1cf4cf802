import type { Account } from '../../core/account.ts'
import { personOf } from '../../core/cast.ts'
import type { World } from '../../core/world.ts'
import { answerFriendship, contactsOf } from './state.ts'

const thinkingMs = 2500

/** Somebody of the cast takes a request for friendship after a moment, unless another phone is signed in as them. */
export async function letPeopleAccept(world: World, asking: Account, asked: Account) {
  if (!personOf(asked.name) || world.relay.phonesOf(asked).length > 0) return
  await world.clock.wait(thinkingMs)
  if (contactsOf(asked).incoming.has(asking.name)) answerFriendship(world, asked, asking, true)
}
