import {
  type OrgEntry,
  type OrgIdentity,
  orgIdentityByAccount,
  orgMateAccounts,
} from '#shared/office/orgDirectory.ts'

interface DirectoryIndex {
  /** Who an account is at work. */
  identities: ReadonlyMap<string, OrgIdentity>
  /** Everybody in my organisations. */
  mates: ReadonlySet<string>
}

const made = new WeakMap<readonly OrgEntry[], DirectoryIndex>()

/** Made once for each list: it may hold thousands, and many screens ask. */
export function directoryIndex(orgs: readonly OrgEntry[]): DirectoryIndex {
  const known = made.get(orgs)
  if (known) return known
  const index = { identities: orgIdentityByAccount(orgs), mates: orgMateAccounts(orgs) }
  made.set(orgs, index)
  return index
}
