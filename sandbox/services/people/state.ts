import type { Account } from '../../core/account.ts'
import { firstFriends, friendships, personOf } from '../../core/cast.ts'
import { portrait } from '../../core/face.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

/** Whom an account knows. All names are user names. */
export interface Contacts {
  friends: Set<string>
  /** Who asks for friendship, and with which words. */
  incoming: Map<string, string>
  outgoing: Set<string>
  remarks: Map<string, string>
  blocked: Set<string>
}

export interface Profile {
  nickname: string
  gender: string
  region: string
  bio: string
}

const friendsOf = (name: string): readonly string[] => {
  if (!personOf(name)) return firstFriends
  return friendships.filter((pair) => pair.some((one) => one === name)).flat()
}

export const contactsOf = stateOf(
  ({ name }: Account): Contacts => ({
    friends: new Set(friendsOf(name).filter((friend) => friend !== name)),
    incoming: new Map(),
    outgoing: new Set(),
    remarks: new Map(),
    blocked: new Set(),
  }),
)

export const profileOf = stateOf(({ name }: Account): Profile => {
  const { name: nickname = '', gender = '', region = '', bio = '' } = personOf(name) ?? {}
  return { nickname, gender, region, bio }
})

/** The picture of an account: its portrait, until its owner sends another one. */
export const faceOf = stateOf(({ name }: Account): { picture?: Buffer } => {
  const person = personOf(name)
  return person ? { picture: portrait(person.face) } : {}
})

/** Tells the phones of two accounts that something between them changed. */
export function tellFriends(world: World, ...accounts: Account[]) {
  for (const account of accounts) world.relay.push(account, { t: 'im', event: 'friend' })
}

/** Asks for friendship; whoever was asked the same before is a friend at once. */
export function askFriendship(world: World, from: Account, to: Account, message = '') {
  const [mine, theirs] = [contactsOf(from), contactsOf(to)]
  if (mine.friends.has(to.name)) return 'accepted'
  if (mine.incoming.has(to.name)) {
    answerFriendship(world, from, to, true)
    return 'accepted'
  }
  mine.outgoing.add(to.name)
  theirs.incoming.set(from.name, message)
  world.relay.push(to, { t: 'im', event: 'friend', request: true, from: from.name })
  tellFriends(world, from)
  return 'pending'
}

export function answerFriendship(world: World, account: Account, asking: Account, accept: boolean) {
  const [mine, theirs] = [contactsOf(account), contactsOf(asking)]
  mine.incoming.delete(asking.name)
  theirs.outgoing.delete(account.name)
  if (accept) {
    mine.friends.add(asking.name)
    theirs.friends.add(account.name)
  }
  tellFriends(world, account, asking)
}

/** Everybody of the cast, and whoever gave themselves a nickname. */
export const nicknames = (world: World) =>
  [...world.accounts.values()].flatMap((account) => {
    const { nickname } = profileOf(account)
    return nickname ? [{ username: account.name, nickname }] : []
  })
