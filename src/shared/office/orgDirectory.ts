import { normalizeAccount } from '../account/names.ts'
import { definedFields } from '../definedFields.ts'
import { isRecord, readRows } from '../records.ts'
import { givenName, withoutDirectionMarks } from '../text/directionMarks.ts'
import { repeated } from '../text/repeated.ts'

/** Someone in the directory of an organisation; the account id is normalised. */
export interface OrgMember {
  username: string
  realName: string
  nickname?: string
  jobTitle?: string
  deptName?: string
  /** This is the member's main organisation. */
  primaryOrg?: boolean
}

export interface Organization {
  id: string
  name: string
}

/** An organisation of mine; without members while they couldn't be loaded. */
export interface OrgEntry extends Organization {
  members?: readonly OrgMember[]
}

interface OrgDirectory {
  organizations?: Organization[]
  /** Those whose members were loaded. */
  entries?: (OrgEntry & { members: OrgMember[] })[]
  error?: string
}

export interface OrgIdentity {
  realName: string
  orgId: string
  orgName: string
  jobTitle?: string
  deptName?: string
  /** Somebody else has the same name, department and job, and the same organisation where that stands first. */
  hasDouble?: true
  /**
   * Where the organisation stands beside department and job, if somebody in another of mine has the same name: last
   * where it has several of that name itself, whom it doesn't tell apart.
   */
  orgPlace?: 'first' | 'last'
}

type Request = Promise<{ ok?: unknown; error?: string }>

/** Loads my organisations with all their members; one that fails doesn't harm the others. */
export async function loadOrgDirectory(
  listOrgs: () => Request,
  listMembers: (orgId: string) => Request,
): Promise<OrgDirectory> {
  try {
    const { ok, error } = await listOrgs()
    const orgs = isRecord(ok) ? ok.orgs : undefined
    if (!Array.isArray(orgs)) return { error: error || 'Organization directory could not be loaded' }
    const organizations = orgs.flatMap((org) =>
      isRecord(org) && typeof org.id === 'string' && typeof org.name === 'string'
        ? { id: org.id, name: org.name }
        : [],
    )
    const loaded = await Promise.all(
      organizations.map(async ({ id, name }) => {
        try {
          const reply = await listMembers(id)
          const members = isRecord(reply.ok) ? reply.ok.members : undefined
          if (Array.isArray(members)) return { id, name, members: readOrgMembers(members) }
          return `${name}: ${reply.error || 'Members could not be loaded'}`
        } catch (failure) {
          return `${name}: ${messageOf(failure)}`
        }
      }),
    )
    const errors = loaded.filter((result) => typeof result === 'string')
    return {
      organizations,
      entries: loaded.filter((result) => typeof result !== 'string'),
      ...(errors.length > 0 && { error: errors.join('; ') }),
    }
  } catch (failure) {
    return { error: messageOf(failure) }
  }
}

const messageOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure))

/** A member that is a person: no AI colleague and no deleted account. */
const isRealPersonMember = (member: unknown): member is Record<string, unknown> & { username: string } =>
  isRecord(member) &&
  typeof member.username === 'string' &&
  member.username.trim() !== '' &&
  !member.agent &&
  member.kind !== 'colleague' &&
  !member.deleted

const readOrgMember = (member: unknown): OrgMember | undefined =>
  isRealPersonMember(member)
    ? definedFields({
        username: normalizeAccount(member.username),
        realName: withoutDirectionMarks(String(member.realName ?? '')),
        nickname: givenName(member.nickname),
        jobTitle: givenName(member.jobTitle),
        deptName: givenName(member.deptName),
        primaryOrg: member.primaryOrg === true ? true : undefined,
      })
    : undefined

export const readOrgMembers = (rows: unknown) => readRows(rows, readOrgMember)

/** My organisations after a load; one whose members failed to load keeps those of before. */
export function mergeOrgDirectory(
  current: readonly OrgEntry[],
  { organizations, entries }: OrgDirectory,
): OrgEntry[] {
  if (!organizations) return [...current]
  const byId = new Map([...current, ...(entries ?? [])].map((entry) => [entry.id, entry]))
  return organizations.map((org) => {
    const members = byId.get(org.id)?.members
    return { ...org, ...(members && { members }) }
  })
}

/** Whether members of an organisation are missing, so that nobody can be called an outsider. */
export const isOrgDirectoryPartial = (orgs: readonly OrgEntry[]) => orgs.some(({ members }) => !members)

const membershipsOf = (orgs: readonly OrgEntry[]) =>
  orgs.flatMap((org) => (org.members ?? []).map((member) => ({ org, member })))

/** The accounts of everyone in my organisations. */
export const orgMateAccounts = (orgs: readonly OrgEntry[]): Set<string> =>
  new Set(
    membershipsOf(orgs)
      .filter(({ member }) => isRealPersonMember(member))
      .map(({ member }) => normalizeAccount(member.username)),
  )

/** Who an account is in its main organisation, else in the first that gives it a name. */
export function orgIdentityOf(orgs: readonly OrgEntry[], account: string): OrgIdentity | undefined {
  const named = membershipsOf(orgs).filter(({ member }) => member.username === account && member.realName)
  const found = named.find(({ member }) => member.primaryOrg) ?? named[0]
  return found && identityIn(found.org, found.member)
}

export function orgIdentityByAccount(orgs: readonly OrgEntry[]): Map<string, OrgIdentity> {
  const identities = new Map<string, OrgIdentity>()
  for (const { org, member } of membershipsOf(orgs)) {
    const isFirst = !identities.has(member.username)
    if (member.realName && (isFirst || member.primaryOrg))
      identities.set(member.username, identityIn(org, member))
  }
  const people = [...identities.values()]
  const nameAtOrg = ({ orgId, realName }: OrgIdentity) => `${orgId}\n${realName}`
  const inOneOrg = repeated(people.map(nameAtOrg))
  const inSeveral = repeated(new Map(people.map((one) => [nameAtOrg(one), one.realName])).values())
  for (const one of people)
    if (inSeveral.has(one.realName)) one.orgPlace = inOneOrg.has(nameAtOrg(one)) ? 'last' : 'first'
  const looks = repeated(people.map(lookOf))
  for (const one of people) if (looks.has(lookOf(one))) one.hasDouble = true
  return identities
}

const lookOf = ({ deptName, jobTitle, orgName, orgPlace, realName }: OrgIdentity) =>
  [realName, orgPlace === 'first' && orgName, deptName, jobTitle].join('\n')

const identityIn = (org: Organization, { realName, jobTitle, deptName }: OrgMember): OrgIdentity => ({
  realName,
  orgId: org.id,
  orgName: org.name,
  jobTitle,
  deptName,
})

/** Which of a profile's entries for organisations speaks for the account. */
export function pickOrgEntry<Entry extends { org: string }>(
  entries: readonly Entry[],
  orgs: readonly OrgEntry[],
  account: string,
): Entry | undefined {
  const username = normalizeAccount(account)
  const entryOf = (orgId: string | undefined) => entries.find(({ org }) => org === orgId)
  const memberships = membershipsOf(orgs).filter(
    ({ org, member }) => normalizeAccount(member.username) === username && entryOf(org.id),
  )
  const membership = memberships.find(({ member }) => member.primaryOrg) ?? memberships[0]
  return entryOf(orgIdentityOf(orgs, username)?.orgId) ?? entryOf(membership?.org.id) ?? entries[0]
}
