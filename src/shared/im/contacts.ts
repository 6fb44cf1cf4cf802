import { normalizeAccount, sameAccount } from '../account/names.ts'
import {
  isOrgDirectoryPartial,
  type OrgEntry,
  type OrgIdentity,
  orgMateAccounts,
} from '../office/orgDirectory.ts'

interface ContactNames {
  /** My own name for the contact. */
  remark?: string
  realName?: string
  nickname?: string
}

/** Stands for the name of an account that no longer exists. */
const deletedAccountLabel = '(已注销)'

const isDeletedAccountLabel = (name: string) => name.trim() === deletedAccountLabel

/** How a text that anybody may read calls somebody: my own name for them stays with me, and the real one at work. */
export const contactNameForOthers = (
  account: string,
  { realName, nickname }: Omit<ContactNames, 'remark'> = {},
): string => nickname || realName || account

export const contactDisplayName = (
  account: string,
  { nickname, realName, remark }: ContactNames = {},
): string => remark || realName || nickname || account

/**
 * Department and job title, or else the account id. The organisation stands with them where somebody of another one has
 * the same name, and the id first of all where somebody else reads the same. The end may be cut.
 */
export function contactSubtitle(
  account: string,
  label: string,
  { deptName, hasDouble, jobTitle, orgName, orgPlace }: Partial<OrgIdentity> = {},
): string {
  const known = account === label ? '' : account
  const work = [orgPlace === 'first' && orgName, deptName, jobTitle, orgPlace === 'last' && orgName]
  return [hasDouble && known, ...work].filter(Boolean).join(' · ') || known
}

export const isBotContact = ({
  flag,
  kind,
  username,
  myBots,
}: {
  flag?: boolean
  kind?: string
  username: string
  /** Normalised. */
  myBots: ReadonlySet<string>
}): boolean => flag === true || kind === 'bot' || myBots.has(normalizeAccount(username))

/** Whether someone belongs to my organisations; nothing where that can't be said or means nothing. */
export function contactRelation({
  username,
  me,
  isBot,
  orgs,
  mates,
}: {
  username: string
  me: string
  isBot?: boolean
  orgs: readonly OrgEntry[]
  mates: ReadonlySet<string>
}): 'internal' | 'external' | undefined {
  const account = normalizeAccount(username)
  if (!account || sameAccount(account, me) || isBot || isDeletedAccountLabel(account)) return
  if (orgs.length === 0 || isOrgDirectoryPartial(orgs)) return
  return mates.has(account) ? 'internal' : 'external'
}

export function profileRelation(
  profile: { self?: boolean; kind?: string; orgs?: readonly unknown[] } | null | undefined,
  viewerHasOrg: boolean,
): 'internal' | 'external' | undefined {
  if (!profile || profile.self || profile.kind === 'bot') return
  if (profile.orgs?.length) return 'internal'
  return viewerHasOrg ? 'external' : undefined
}

/** Whether the other side of a direct chat is somebody's bot, or a person who could become a friend. */
export function strangerKind({
  peer,
  me,
  peerIsMyBot,
  peerIsBot,
  blocked,
  friends,
  orgs,
  mates,
}: {
  peer: string
  me: string
  peerIsMyBot?: boolean
  peerIsBot?: boolean
  blocked?: boolean
  /** Missing while not loaded. */
  friends?: readonly string[]
  orgs?: readonly OrgEntry[]
  mates: ReadonlySet<string>
}): 'othersBot' | 'friend' | undefined {
  const account = normalizeAccount(peer)
  if (!account || sameAccount(account, me) || peerIsMyBot || isDeletedAccountLabel(account) || blocked) return
  if (!friends || friends.some((friend) => sameAccount(friend, account))) return
  if (peerIsBot) return 'othersBot'
  return orgs && !isOrgDirectoryPartial(orgs) && !mates.has(account) ? 'friend' : undefined
}

/** Whom I can add to a group: my friends, then the people of my organisations. */
export function memberCandidates(
  me: string,
  friendAccounts: readonly string[],
  orgs: readonly OrgEntry[],
  exclude: readonly string[] = [],
): string[] {
  const left = new Set(['', ...[me, ...exclude].map(normalizeAccount)])
  const candidates = new Set([...friendAccounts.map(normalizeAccount), ...orgMateAccounts(orgs)])
  return [...candidates].filter((account) => !left.has(account))
}
