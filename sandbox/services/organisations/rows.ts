/*
 * Turns members and departments into the plain rows that phones get, resolving ids and user names
 * into names. Optional fields are spread in only when they apply, so a missing key means that they
 * don't.
 */
import type { World } from '../../core/world.ts'
import { profileOf } from '../people/state.ts'
import { type Department, type Member, type Organisation, organisationsOf } from './state.ts'

/** A member, as phones get to see them. */
export function memberRow(world: World, organisation: Organisation, member: Member, seesPayroll: boolean) {
  const { colleague, department, id, isDeleted, jobTitle, payroll, realName, role, username } = member
  // AI colleagues and deleted members get no account here, which also keeps nickname, primaryOrg
  // and payroll out of their rows.
  const account = colleague || isDeleted ? undefined : world.accounts.get(username)
  return {
    memberId: id,
    username,
    realName,
    ...(account && { nickname: profileOf(account).nickname }),
    jobTitle,
    ...(department && { deptId: department, deptName: organisation.department(department)!.name }),
    role,
    ...(account && organisationsOf(world, account)[0] === organisation && { primaryOrg: true }),
    ...(colleague && { agent: true, colleagueId: colleague }),
    ...(isDeleted && { deleted: true }),
    ...(seesPayroll && account && { payroll }),
  }
}

/**
 * An empty leader becomes null instead of a person without a name.
 */
export const departmentRow = (organisation: Organisation, { id, leader, name }: Department) => ({
  id,
  name,
  leader: leader ? organisation.person(leader) : null,
})
