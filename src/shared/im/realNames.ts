import { normalizeAccount } from '../account/names.ts'
import { type OrgEntry, orgIdentityByAccount } from '../office/orgDirectory.ts'

/** Who reads what is written in a group. */
export interface Readers {
  /** Empty for a group that belongs to no organisation. */
  orgId: string
  /** The accounts of its people. Bots are none. */
  people: readonly string[]
}

export interface RealNames {
  /** The one that everybody in the group may read. */
  shared?: string
  /** All of them, by which the user finds somebody and an older text still means them. */
  all: readonly string[]
}

const nobodyElse: RealNames = { all: [] }

/**
 * The real names of accounts for those who read a group. They belong to an organisation, so others read only those of the
 * group's own one, or of one that all of its people are in. As long as the readers aren't known they read none.
 */
export function realNamesFor(readers: Readers | undefined, orgs: readonly OrgEntry[]) {
  const shared = orgIdentityByAccount(orgs.filter((org) => readers && isSharedBy(readers, org)))
  const all = new Map<string, string[]>()
  for (const { realName, username } of orgs.flatMap(({ members = [] }) => members))
    if (realName) all.set(username, [...(all.get(username) ?? []), realName])

  return (username: string): RealNames => {
    const account = normalizeAccount(username)
    const names = all.get(account)
    return names ? { shared: shared.get(account)?.realName, all: names } : nobodyElse
  }
}

function isSharedBy({ orgId, people }: Readers, { id, members = [] }: OrgEntry) {
  if (orgId) return id === orgId
  const accounts = new Set(members.map(({ username }) => username))
  return people.every((username) => accounts.has(normalizeAccount(username)))
}
