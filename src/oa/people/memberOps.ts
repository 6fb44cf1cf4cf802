import type { OaMember, OaRole } from '#shared/office/members.ts'

/** A change of members or departments, as it is asked for. */
export interface OaMemberOp {
  method: 'POST' | 'PATCH' | 'DELETE'
  path: string
  body?: object
}

const named = ({ agent, colleagueId = '', username }: OaMember) => (agent ? { colleagueId } : { username })

/** What may be done to the people of the organisation with this path. */
export function memberOps(organisation: string) {
  const post = (what: string, body: object): OaMemberOp => ({
    method: 'POST',
    path: `${organisation}/${what}`,
    body,
  })
  return {
    remove: (member: OaMember) =>
      post('kick', !member.agent && member.memberId ? { memberId: member.memberId } : named(member)),
    setRealName: ({ username }: OaMember, realName: string) => post('real-name', { username, realName }),
    setRole: ({ username }: OaMember, role: Exclude<OaRole, 'owner'>) => post('role', { username, role }),
    setJobTitle: (member: OaMember, jobTitle: string) => post('job-title', { ...named(member), jobTitle }),
    /** An empty id for none. */
    setDepartment: (member: OaMember, dept: string) => post('set-dept', { ...named(member), dept }),
    createDepartment: (name: string) => post('departments', { name }),
    addColleague: (colleagueId: string) => post('invite', { colleagueId }),
    invite: (username: string) => post('invite', { username: username.trim().toLowerCase() }),
    withdrawInvite: (username: string) => post('invite-revoke', { username }),
  }
}

const pathOf = (department: string) => `/app/oa/departments/${encodeURIComponent(department)}`

export const departmentOps = {
  rename: (id: string, name: string): OaMemberOp => ({ method: 'PATCH', path: pathOf(id), body: { name } }),
  /** An empty name for nobody. */
  setLeader: (id: string, leader: string): OaMemberOp => ({
    method: 'PATCH',
    path: pathOf(id),
    body: { leader },
  }),
  remove: (id: string): OaMemberOp => ({ method: 'DELETE', path: pathOf(id) }),
}
