import {
  isDeletedMember,
  isOaAdmin,
  isOaOwner,
  type OaDepartment,
  type OaMember,
  type OaPerson,
  type OaRole,
  oaMemberKey,
  oaMemberName,
} from '#shared/office/members.ts'
import { repeated } from '#shared/text/repeated.ts'
import { oaPersonName, oaPersonWithAccount } from '../approvals/approvalTexts.ts'

export type OaMemberAction = 'realName' | 'jobTitle' | 'dept' | 'role' | 'kick'

/** What somebody may do at an organisation. */
interface Rights {
  myRole: OaRole
  myPayroll: boolean
}

const canSetRealName = ({ myPayroll, myRole }: Rights) => isOaOwner(myRole) || myPayroll

/** Admins may send anybody away but each other and the owner. */
const canRemoveMember = (myRole: OaRole, role: OaRole) =>
  isOaAdmin(myRole) && !isOaOwner(role) && (role !== 'admin' || isOaOwner(myRole))

/** What may be done to a member, in the order in which it is offered. */
export function oaMemberActions(rights: Rights, member: OaMember): OaMemberAction[] {
  const { myRole } = rights
  const kick: OaMemberAction[] = canRemoveMember(myRole, member.role) ? ['kick'] : []
  if (member.agent) return kick
  if (isDeletedMember(member)) return member.memberId ? kick : []
  const isBoss = isOaOwner(member.role)
  return [
    ...(canSetRealName(rights) && (!isBoss || isOaOwner(myRole)) ? (['realName'] as const) : []),
    ...(isOaAdmin(myRole) ? (['jobTitle', 'dept'] as const) : []),
    ...(isOaOwner(myRole) && !isBoss ? (['role'] as const) : []),
    ...kick,
  ]
}

/** A page of the members that lies over their departments. */
export type OaDirectoryPage =
  { kind: 'all' | 'agents' | 'unassigned' | 'invites' } | { kind: 'department'; id: string }

export function membersOfPage(members: readonly OaMember[], page: OaDirectoryPage) {
  switch (page.kind) {
    case 'department':
      return members.filter(({ deptId }) => deptId === page.id)
    case 'unassigned':
      return members.filter(({ deptId }) => !deptId)
    case 'agents':
      return members.filter(({ agent }) => agent)
    default:
      return members
  }
}

export function searchMembers(members: readonly OaMember[], query: string) {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return members
  return members.filter(({ deptName, jobTitle, realName, username }) =>
    [realName, username, jobTitle, deptName].some((text) => text.toLowerCase().includes(wanted)),
  )
}

/** People who are still there: neither AI colleagues nor deleted accounts. */
export const activePeople = (members: readonly OaMember[]) =>
  members.filter((member) => !member.agent && !isDeletedMember(member))

/** The names of people who are to be told apart: with their accounts where two are called the same. */
export function namesApart(members: readonly OaMember[]) {
  const shared = repeated(members.map(oaMemberName))
  return (person: OaMember | OaPerson) => {
    const name = oaPersonName(person)
    return shared.has(name) ? oaPersonWithAccount(person) : name
  }
}

/** The present row of a member that was remembered by its key. */
export const findMember = (members: readonly OaMember[], key: string) =>
  members.find((member, at) => oaMemberKey(member, at) === key)

export const findDepartment = (departments: readonly OaDepartment[], id: string) =>
  departments.find((department) => department.id === id)
