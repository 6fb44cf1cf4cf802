import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

interface Member {
  id: string
  account: Account
  note: string
  /** In credits; 0 for none. */
  quotaMonthly: number
  monthUsed: number
  todayUsed: number
  createdAt: number
  phoneVerified: boolean
}

/** The member accounts of a main account, newest first. */
export const membersOf = stateOf((_: Account) => ({ rows: [] as Member[], limit: 10, made: 0 }))

export function addMember(
  world: World,
  owner: Account,
  name: string,
  { password, ...traits }: Partial<Member> & { password: string },
) {
  const members = membersOf(owner)
  const member: Member = {
    id: `sub/${++members.made}`,
    account: world.addAccount(`${owner.name}:${name}`, password, []),
    note: '',
    quotaMonthly: 0,
    monthUsed: 0,
    todayUsed: 0,
    createdAt: world.clock.now(),
    phoneVerified: false,
    ...traits,
  }
  members.rows.unshift(member)
  return member
}

export const memberRow = ({ account, ...member }: Member) => ({
  ...member,
  username: account.name,
  disabled: account.isDisabled,
})

/** Who pays for an account: itself, or the main account whose member it is. */
export function payerOf(account: Account, world: World) {
  const [owner = '', name] = account.name.split(':')
  return (name !== undefined && world.accounts.get(owner)) || account
}

/** What a member is told of its own standing; nothing for a main account. */
export function standingOf(account: Account, world: World) {
  const payer = payerOf(account, world)
  const member = membersOf(payer).rows.find((candidate) => candidate.account === account)
  return (
    member && {
      parentUsername: payer.name,
      quotaMonthly: member.quotaMonthly,
      monthUsed: member.monthUsed,
    }
  )
}
