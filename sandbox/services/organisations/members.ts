/*
 * Changes who belongs to an organisation and what place they have there: roles, names,
 * departments, invitations, ownership and departure. A handler first establishes the organisation
 * and the asker's rights, then finds the member through memberNamed, changes the shared objects in
 * place and ends in changed, which tells the organisation. Somebody who is not or no longer a
 * member is told separately by name. The checks come before the changes, so a refused request
 * leaves the organisation as it was.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, optional, type Reader, ShapeError, text, trimmed } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { rosterOf } from '../colleagues/state.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { type Member, type Organisation, organisationsIn, tellOffice } from './state.ts'
import { adminOffice, inOffice, officeOf, refuse } from './visit.ts'

/**
 * With body and query unknown, the helpers below accept the visit of any endpoint, whatever its
 * shape.
 */
type Visit = SignedInVisit<unknown, unknown>

/** An account's name as the relay writes it. */
const accountName: Reader<string> = (value, name) => {
  const given = text(value, name)
  // A name that differs from its normal form is refused rather than corrected: "Ming" throws,
  // "ming" passes.
  if (given === given.trim().toLowerCase()) return given
  throw new ShapeError(`${name} must be trimmed and in lower case`)
}

/** Exactly one of these names somebody. */
const someone = { memberId: optional(text), colleagueId: optional(text), username: optional(text) }

/**
 * Turns whichever name the request gives into a member, or declines with 404. The handlers can
 * therefore use the result without a check.
 */
function memberNamed(
  { say }: Visit,
  { members, people }: Organisation,
  named: Partial<Record<string, string>>,
) {
  const { colleagueId, memberId, username } = named
  // Empty strings count as not given, so an empty username beside a memberId is still one name.
  if ([colleagueId, memberId, username].filter(Boolean).length !== 1)
    throw new ShapeError('body must name somebody in exactly one way')
  // Usernames are looked up among the people, ids among the members. If only a username was given,
  // the second search finds nobody, because both ids are missing.
  const member =
    people.find((person) => person.username === username) ??
    members.find(({ colleague, id }) =>
      memberId ? id === memberId : colleagueId && colleague === colleagueId,
    )
  if (!member) throw new Decline(404, say('没有这位成员', 'No such member'))
  return member
}

/** Somebody goes, also from the groups of the organisation; a group that was theirs belongs to the next one. */
function dismiss(world: World, organisation: Organisation, member: Member) {
  organisation.members.splice(organisation.members.indexOf(member), 1)
  // Departments refer to their leader by username, so the name has to be cleared or it would point
  // to somebody who has left.
  for (const department of organisation.departments)
    if (department.leader === member.username) department.leader = ''
  // A colleague's username is no account name. Looking it up could hit an account that happens to
  // be called the same and take it out of its groups.
  const account = member.colleague ? undefined : world.accounts.get(member.username)
  if (!account) return {}
  // The person is no longer among the members at this point and is therefore named explicitly.
  tellOffice(world, organisation, 'org', { to: [account.name] })
  return { groups: leaveGroups(world, organisation, account) }
}

function leaveGroups(world: World, { id }: Organisation, account: Account) {
  const chats = chatsOf(world)
  // Only groups tied to this organisation are left; other chats of the account stay.
  const groups = chats.of(account).filter(({ group }) => group?.orgId === id)
  const transferred = groups.flatMap((chat) => {
    // The role has to be read before leaving, while the person is still among the chat's members.
    const { role } = chat.members.find(({ username }) => username === account.name)!
    chats.leave(chat, account.name)
    // The one who left is added to the recipients, since the remaining members alone would not
    // include them.
    chats.tell(chat, 'conv', {}, [account.name, ...chat.members.map(({ username }) => username)])
    // The first remaining member inherits the group. If nobody remains there is no heir, and the
    // group counts as removed without appearing among the transferred.
    const [heir] = chat.members
    if (role !== 'owner' || !heir) return []
    heir.role = 'owner'
    return { to: heir.username }
  })
  return { removed: groups.length, transferred }
}

/**
 * The reply is an argument and so is worked out before the announcement. In kick and leave this
 * means that the dismissal is complete when the others are told.
 */
const changed = ({ world }: Visit, organisation: Organisation, reply?: object) => {
  tellOffice(world, organisation, 'org')
  return reply
}

/**
 * These paths name a department but no organisation, so all organisations are searched for one
 * that has it. The asker's rights are checked only once it is found.
 */
function departmentOf(visit: Visit) {
  const organisation = [...organisationsIn(visit.world).values()].find((candidate) =>
    candidate.department(visit.path.department!),
  )
  if (!organisation) throw new Decline(404, visit.say('没有这个部门', 'No such department'))
  // Nothing here returns after refuse, so the guards in these handlers hold only as long as refuse
  // throws.
  if (!inOffice(visit, organisation).isAdmin) refuse(visit)
  return { organisation, department: organisation.department(visit.path.department!)! }
}

function checkDepartmentName({ say }: Visit, { departments }: Organisation, name: string) {
  // Spreading counts code points, so a character that takes two units in a string still counts
  // once. A name of 32 passes, one of 33 does not.
  if ([...name].length > 32) throw new ShapeError('body.name may have 32 characters')
  if (departments.some((department) => department.name === name))
    throw new Decline(409, say('已有同名部门', 'There is a department of this name'))
}

export const memberEndpoints: Endpoints = {
  'POST /app/oa/orgs/:org/kick': signedIn({ body: object(someone) }, (visit) => {
    const { me, organisation } = adminOffice(visit)
    const member = memberNamed(visit, organisation, visit.body)
    // The owner cannot be sent away by anybody, and an administrator only by the owner.
    if (member.role === 'owner' || (member.role === 'admin' && me.role !== 'owner')) refuse(visit)
    return changed(visit, organisation, dismiss(visit.world, organisation, member))
  }),

  'POST /app/oa/orgs/:org/real-name': signedIn(
    { body: object({ username: text, realName: anyText }) },
    (visit) => {
      const { me, organisation } = officeOf(visit)
      const member = memberNamed(visit, organisation, { username: visit.body.username })
      // The owner may change any name; somebody with the payroll mark may change any but the
      // owner's.
      if (me.role !== 'owner' && (!me.payroll || member.role === 'owner')) refuse(visit)
      member.realName = visit.body.realName
      return changed(visit, organisation)
    },
  ),

  'POST /app/oa/orgs/:org/role': signedIn(
    { body: object({ username: text, role: oneOf('admin', 'member') }) },
    (visit) => {
      const { me, organisation } = officeOf(visit)
      const member = memberNamed(visit, organisation, { username: visit.body.username })
      // Owners cannot change their own role here, which would leave the organisation without one;
      // transfer is the way to hand it on.
      if (me.role !== 'owner' || member === me) refuse(visit)
      member.role = visit.body.role
      return changed(visit, organisation)
    },
  ),

  'POST /app/oa/orgs/:org/job-title': signedIn(
    { body: object({ username: optional(text), colleagueId: optional(text), jobTitle: anyText }) },
    (visit) => {
      const { organisation } = adminOffice(visit)
      // What remains beside the title is the username or colleagueId, just as memberNamed expects
      // it.
      const { jobTitle, ...named } = visit.body
      memberNamed(visit, organisation, named).jobTitle = jobTitle
      return changed(visit, organisation)
    },
  ),

  'POST /app/oa/orgs/:org/set-dept': signedIn(
    { body: object({ username: optional(text), colleagueId: optional(text), dept: anyText }) },
    (visit) => {
      const { organisation } = adminOffice(visit)
      const { dept, ...named } = visit.body
      // An empty department is allowed and takes the member out of the one they were in.
      if (dept && !organisation.department(dept))
        throw new Decline(404, visit.say('没有这个部门', 'No such department'))
      memberNamed(visit, organisation, named).department = dept
      return changed(visit, organisation)
    },
  ),

  'POST /app/oa/orgs/:org/invite': signedIn(
    { body: object({ username: optional(accountName), colleagueId: optional(text) }) },
    (visit) => {
      const { account, body, say, world } = visit
      const { organisation } = adminOffice(visit)
      if (!body.username === !body.colleagueId) throw new ShapeError('body must name either one')
      if (body.colleagueId) {
        // The colleague is sought in the roster of the account that invites, so another account's
        // colleague gives 404.
        const colleague = rosterOf(account).find(({ id }) => id === body.colleagueId)
        if (!colleague) throw new Decline(404, say('没有这位同事', 'No such colleague'))
        // Colleagues are compared by id, since their names need not be unique.
        if (organisation.members.some((member) => member.colleague === colleague.id)) return { already: true }
        // A colleague has no account that could accept, so it joins at once instead of being
        // invited.
        organisation.add({ username: colleague.name, jobTitle: colleague.title, colleague: colleague.id })
        return changed(visit, organisation)
      }
      const username = body.username!
      if (!world.accounts.has(username)) throw new Decline(404, say('没有这个用户', 'No such user'))
      if (organisation.member(username)) return { already: true }
      // An earlier invitation is withdrawn first, so inviting again replaces it and the latest
      // inviter is the one named.
      organisation.withdraw(username)
      organisation.invitations.push({ username, invitedBy: account.name })
      // The invited account is not a member yet and would be missed by the announcement to the
      // organisation.
      tellOffice(world, organisation, 'org', { to: [username] })
      return changed(visit, organisation)
    },
  ),

  'POST /app/oa/orgs/:org/invite-revoke': signedIn({ body: object({ username: text }) }, (visit) => {
    const { organisation } = adminOffice(visit)
    if (!organisation.withdraw(visit.body.username))
      throw new Decline(404, visit.say('邀请已失效', 'This invitation is no longer valid'))
    tellOffice(visit.world, organisation, 'org', { to: [visit.body.username] })
    return changed(visit, organisation)
  }),

  'POST /app/oa/orgs/:org/departments': signedIn({ body: object({ name: trimmed }) }, (visit) => {
    const { organisation } = adminOffice(visit)
    checkDepartmentName(visit, organisation, visit.body.name)
    return changed(visit, organisation, { id: organisation.addDepartment(visit.body.name).id })
  }),

  'PATCH /app/oa/departments/:department': signedIn(
    { body: object({ name: optional(trimmed), leader: optional(anyText) }) },
    (visit) => {
      const { leader, name } = visit.body
      const { department, organisation } = departmentOf(visit)
      // Both sides are equal when both fields are given or neither is. Comparing with undefined
      // lets an empty leader count as given, which is how a department loses its leader.
      if ((name === undefined) === (leader === undefined))
        throw new ShapeError('body must have either a name or a leader')
      // Sending the present name again is allowed; without this condition the department would
      // collide with itself.
      if (name !== undefined && name !== department.name) checkDepartmentName(visit, organisation, name)
      // Only the check matters here: the call throws if the leader is not a member, and its result
      // is not used.
      if (leader) memberNamed(visit, organisation, { username: leader })
      Object.assign(department, name === undefined ? { leader } : { name })
      return changed(visit, organisation)
    },
  ),

  'DELETE /app/oa/departments/:department': signedIn({}, (visit) => {
    const { department, organisation } = departmentOf(visit)
    organisation.departments.splice(organisation.departments.indexOf(department), 1)
    // Members hold the id of their department, so it is cleared wherever it names the one just
    // removed.
    for (const member of organisation.members) if (member.department === department.id) member.department = ''
    return changed(visit, organisation)
  }),

  'POST /app/oa/orgs/:org/rename': signedIn({ body: object({ name: trimmed }) }, (visit) => {
    const organisation = owned(visit)
    organisation.name = visit.body.name
    return changed(visit, organisation)
  }),

  'POST /app/oa/orgs/:org/transfer': signedIn({ body: object({ username: text }) }, (visit) => {
    const organisation = owned(visit)
    const heir = memberNamed(visit, organisation, visit.body)
    // The old owner steps down first. If owners name themselves, the next line gives the role
    // back; in the reverse order the organisation would end up without an owner.
    organisation.owner.role = 'admin'
    heir.role = 'owner'
    return changed(visit, organisation)
  }),

  'POST /app/oa/orgs/:org/leave': signedIn({}, (visit) => {
    const { me, organisation } = officeOf(visit)
    // An owner has to transfer or delete the organisation instead of leaving it.
    if (me.role === 'owner') refuse(visit)
    return changed(visit, organisation, dismiss(visit.world, organisation, me))
  }),

  'DELETE /app/oa/orgs/:org': signedIn({}, (visit) => {
    const organisation = owned(visit)
    // The organisation object outlives its entry in the map, so its members can still be told that
    // it is gone.
    organisationsIn(visit.world).delete(organisation.id)
    return changed(visit, organisation)
  }),
}

/**
 * Guards what is reserved for the owner: renaming, transferring and deleting. Administrators are
 * refused too.
 */
function owned(visit: Visit) {
  const { me, organisation } = officeOf(visit)
  if (me.role !== 'owner') refuse(visit)
  return organisation
}
