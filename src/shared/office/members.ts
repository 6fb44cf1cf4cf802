/*
 * Reads people, members and departments of an organisation from unknown data into fixed shapes,
 * and answers what lists ask about them: role, name, deletion and key. A reader returns undefined
 * where the identifying field is missing, but fills a lesser gap with an empty string or leaves
 * the property out. The helpers for names and keys rely on this, as they choose between fields by
 * whether they are empty.
 */
import { idOf, isRecord, readRows } from '../records.ts'
import { givenName } from '../text/directionMarks.ts'

export type OaRole = 'owner' | 'admin' | 'member'

/** Somebody, as lists of approvers, readers and the like name them. */
export interface OaPerson {
  username: string
  realName?: string
  name?: string
  /** An AI colleague. */
  agent?: true
}

/** Stands for the leader of the department of whoever starts an approval. */
export const departmentLeader = '$dept_leader'

/** One row of an organisation's members. */
export interface OaMember {
  memberId?: string
  /** An AI colleague's is its name. */
  username: string
  /**
   * Empty when no name was given, which makes oaMemberName fall back to the username.
   */
  realName: string
  jobTitle: string
  deptId?: string
  deptName: string
  role: OaRole
  agent: boolean
  colleagueId?: string
  /** The account is gone. */
  deleted: boolean
  /**
   * Present only if the data held a boolean, so false and not stated remain different.
   */
  payroll?: boolean
}

export interface OaDepartment {
  id: string
  name: string
  leader?: OaPerson
}

/**
 * An unknown or missing role becomes the one with the fewest rights.
 */
export const readOaRole = (value: unknown): OaRole =>
  value === 'owner' || value === 'admin' ? value : 'member'

const nameOf = (value: unknown) => givenName(value) ?? ''

export function readOaPerson(value: unknown): OaPerson | undefined {
  if (!isRecord(value)) return
  const { agent, username } = value
  // Names that come out empty are left out below, unlike those of a member, which become empty
  // strings.
  const [name, realName] = [value.name, value.realName].map(givenName)
  if (typeof username !== 'string') return
  return {
    username,
    ...(realName && { realName }),
    ...(name && { name }),
    ...(agent === true && { agent }),
  }
}

export function readOaMember(value: unknown): OaMember | undefined {
  if (!isRecord(value) || typeof value.username !== 'string') return
  const [memberId, deptId, colleagueId] = [value.memberId, value.deptId, value.colleagueId].map(idOf)
  return {
    username: value.username,
    realName: nameOf(value.realName),
    jobTitle: nameOf(value.jobTitle),
    deptName: nameOf(value.deptName),
    role: readOaRole(value.role),
    agent: value.agent === true,
    deleted: value.deleted === true,
    ...(memberId && { memberId }),
    ...(deptId && { deptId }),
    ...(colleagueId && { colleagueId }),
    ...(typeof value.payroll === 'boolean' && { payroll: value.payroll }),
  }
}

function readDepartment(value: unknown): OaDepartment | undefined {
  const id = isRecord(value) && idOf(value.id)
  // The id is required, whereas a missing name becomes an empty string and an unreadable leader is
  // left out.
  if (!id) return
  const leader = readOaPerson(value.leader)
  return { id, name: nameOf(value.name), ...(leader && { leader }) }
}

export const readOaDepartments = (rows: unknown) => readRows(rows, readDepartment)

export const isOaOwner = (role: OaRole) => role === 'owner'
/**
 * The owner counts as an admin too.
 */
export const isOaAdmin = (role: OaRole) => role !== 'member'

/**
 * A deleted account is known by its flag or by this fixed username. An AI colleague never counts
 * as deleted, whatever its fields say.
 */
export const isDeletedMember = ({ agent, deleted, username }: OaMember) =>
  !agent && (deleted || username === '(已注销)')

export const oaMemberName = ({ agent, realName, username }: OaMember) =>
  agent ? username : realName || username

/** Names a member in lists; a deleted one may have nothing but its place. */
export function oaMemberKey(member: OaMember, at: number) {
  const { agent, colleagueId, memberId, username } = member
  // The prefixes keep the kinds apart, so a member id equal to some username doesn't give the same
  // key.
  if (agent) return `agent:${colleagueId || username}`
  if (memberId) return `member:${memberId}`
  // Deleted members may share one username, so the place tells them apart: the one at 3 gets
  // deleted:3. Such a key changes when the member moves in the list.
  return isDeletedMember(member) ? `deleted:${at}` : `username:${username}`
}
