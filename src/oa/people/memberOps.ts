/*
 * Describes changes of members and departments as plain data: method, path, body, and a check
 * against the organisation's present state. Nothing is sent from here. Whoever runs an operation
 * can use isDone to tell, after a lost or refused answer, whether the change is there anyway. The
 * checks therefore look at freshly loaded lists and not at the member that was passed in, which is
 * as old as the click.
 */
import { type OaMember, type OaRole, oaMemberKey } from '#shared/office/members.ts'
import type { OrganisationView } from '../Organisation.ts'
import { findDepartment } from './memberRules.ts'

type People = Pick<OrganisationView, 'departments' | 'invites' | 'members'>

/** A change of members or departments, as it is asked for. */
export interface OaMemberOp {
  method: 'POST' | 'PATCH' | 'DELETE'
  path: string
  body?: object
  /** Whether it shows that this has come about, whatever the answer was. */
  isDone: (office: People) => boolean
}

/**
 * AI colleagues are addressed by their own id, people by account. An id that is missing is sent as
 * an empty text.
 */
const named = ({ agent, colleagueId = '', username }: OaMember) => (agent ? { colleagueId } : { username })

/** Somebody's row as it is by now. */
function nowOf(member: OaMember, { members }: People) {
  // Both sides get the same position, because rows may have moved since the member was remembered.
  // A key such as "member:m3" doesn't depend on it.
  const key = oaMemberKey(member, -1)
  return members.find((one) => oaMemberKey(one, -1) === key)
}

/** What may be done to the people of the organisation with this path. */
export function memberOps(organisation: string) {
  const post = (what: string, body: object, isDone: OaMemberOp['isDone']): OaMemberOp => ({
    method: 'POST',
    path: `${organisation}/${what}`,
    body,
    isDone,
  })
  return {
    // The membership id goes before the account, except for AI colleagues, who are named by
    // colleagueId even if they have one.
    remove: (member: OaMember) =>
      post(
        'kick',
        !member.agent && member.memberId ? { memberId: member.memberId } : named(member),
        (office) => !nowOf(member, office),
      ),
    setRealName: (member: OaMember, realName: string) =>
      post(
        'real-name',
        { username: member.username, realName },
        (office) => nowOf(member, office)?.realName === realName,
      ),
    // Owner is left out of the type: that role changes hands by the transfer in the settings.
    setRole: (member: OaMember, role: Exclude<OaRole, 'owner'>) =>
      post('role', { username: member.username, role }, (office) => nowOf(member, office)?.role === role),
    setJobTitle: (member: OaMember, jobTitle: string) =>
      post(
        'job-title',
        { ...named(member), jobTitle },
        (office) => nowOf(member, office)?.jobTitle === jobTitle,
      ),
    /** An empty id for none. */
    setDepartment: (member: OaMember, dept: string) =>
      post('set-dept', { ...named(member), dept }, (office) => {
        // A member who is gone mustn't count as done. Without the check for undefined, somebody
        // removed meanwhile would look like somebody moved to no department, as both would compare
        // as ''.
        const now = nowOf(member, office)
        return now !== undefined && (now.deptId ?? '') === dept
      }),
    // The caller has no id for the new department yet, so it is looked for by name.
    createDepartment: (name: string) =>
      post('departments', { name }, ({ departments }) => departments.some((one) => one.name === name)),
    // Shares the path with inviting a person, but the colleague is expected among the members and
    // not among the invited.
    addColleague: (colleagueId: string) =>
      post('invite', { colleagueId }, ({ members }) =>
        members.some((one) => one.colleagueId === colleagueId),
      ),
    // The same cleaned name is sent and looked for: " Ming " becomes "ming" in both places.
    invite: (name: string) => {
      const username = name.trim().toLowerCase()
      return post('invite', { username }, ({ invites }) => invites.some((one) => one.username === username))
    },
    withdrawInvite: (username: string) =>
      // Whoever has joined meanwhile isn't among the invited either.
      post('invite-revoke', { username }, ({ invites, members }) =>
        [...invites, ...members].every((one) => one.username !== username),
      ),
  }
}

/**
 * Encoded so that a slash or a question mark in an id stays within its part of the path.
 */
const pathOf = (department: string) => `/app/oa/departments/${encodeURIComponent(department)}`

export const departmentOps = {
  rename: (id: string, name: string): OaMemberOp => ({
    method: 'PATCH',
    path: pathOf(id),
    body: { name },
    isDone: ({ departments }) => findDepartment(departments, id)?.name === name,
  }),
  /** An empty name for nobody. */
  setLeader: (id: string, leader: string): OaMemberOp => ({
    method: 'PATCH',
    path: pathOf(id),
    body: { leader },
    // A department that is gone isn't one without a leader, hence the check before '' is compared.
    isDone: ({ departments }) => {
      const now = findDepartment(departments, id)
      return now !== undefined && (now.leader?.username ?? '') === leader
    },
  }),
  remove: (id: string): OaMemberOp => ({
    method: 'DELETE',
    path: pathOf(id),
    isDone: ({ departments }) => !findDepartment(departments, id),
  }),
}
