/*
 * Answers an account's questions about the organisations it belongs to, founds new ones and
 * settles invitations. Requests about one organisation go through officeOf, which also yields the
 * asking member, while the list and the invitations start from the account and look through the
 * world's organisations. Founding and answering an invitation change that shared state and then
 * announce it through tellOffice.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { flag, object, text, trimmed } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { approvalsOf } from './approvals/Approvals.ts'
import { departmentRow, memberRow } from './rows.ts'
import { Organisation, organisationsIn, organisationsOf, tellOffice } from './state.ts'
import { officeOf } from './visit.ts'

/**
 * World and account are fixed first, so the function that is returned can be handed straight to
 * map. The counts are those of the asking account, not of the whole organisation.
 */
const summaryFor =
  (world: World, { name }: Account) =>
  (organisation: Organisation) => ({
    id: organisation.id,
    name: organisation.name,
    memberCount: organisation.members.length,
    ...approvalsOf(world, organisation).countsFor(name),
  })

export const organisationEndpoints: Endpoints = {
  'GET /app/oa/orgs': signedIn({}, ({ account, world }) => {
    const orgs = organisationsOf(world, account)
    // The first organisation counts as the primary one, so the order of the list matters. Without
    // any, spreading undefined adds nothing and primaryOrg is absent from the reply.
    return { orgs: orgs.map(summaryFor(world, account)), ...(orgs[0] && { primaryOrg: orgs[0].id }) }
  }),

  'POST /app/oa/orgs': signedIn({ body: object({ name: trimmed }) }, ({ account, body, world }) => {
    const organisation = new Organisation(`org-${randomUUID()}`, body.name)
    // The founder joins before the organisation is registered, so it never stands in the world
    // without an owner.
    organisation.add({ username: account.name, role: 'owner' })
    organisationsIn(world).set(organisation.id, organisation)
    tellOffice(world, organisation, 'org')
    return { id: organisation.id }
  }),

  'GET /app/oa/orgs/:org': signedIn({}, (visit) => {
    const { isAdmin, me, organisation } = officeOf(visit)
    const { departments, invitations, members } = organisation
    // Being an administrator is not enough to see payroll details; it takes the owner or somebody
    // with the payroll mark.
    const seesPayroll = me.role === 'owner' || me.payroll
    // Empty job titles are left out and repeated ones merged. Those who don't administer the
    // organisation get an empty list of invitations.
    return {
      id: organisation.id,
      name: organisation.name,
      members: members.map((member) => memberRow(visit.world, organisation, member, seesPayroll)),
      departments: departments.map((department) => departmentRow(organisation, department)),
      myRole: me.role,
      myPayroll: me.payroll,
      jobTitles: [...new Set(members.map(({ jobTitle }) => jobTitle).filter(Boolean))],
      invites: isAdmin ? invitations : [],
    }
  }),

  'GET /app/oa/orgs/:org/types': signedIn({}, (visit) => {
    const { isOld, types } = officeOf(visit).organisation
    // The capabilities are dropped from copies of the types, so the stored ones remain complete
    // when the organisation is no longer old.
    if (isOld) return { types: types.map(({ capabilities: _, ...type }) => type) }
    return { types, capabilities: { approvalFormV2: true, approvalLinks: true, flowPreview: true } }
  }),

  'GET /app/oa/invites': signedIn({}, ({ account, world }) => ({
    invites: [...organisationsIn(world).values()].flatMap((organisation) => {
      const mine = organisation.invitations.find(({ username }) => username === account.name)
      // An empty array makes flatMap skip the organisation, whereas the plain object below becomes
      // one entry.
      if (!mine) return []
      return {
        org: organisation.id,
        orgName: organisation.name,
        invitedBy: organisation.person(mine.invitedBy),
        memberCount: organisation.members.length,
      }
    }),
  })),

  'POST /app/oa/invites/respond': signedIn({ body: object({ org: text, accept: flag }) }, (visit) => {
    const { account, body, say, world } = visit
    const organisation = organisationsIn(world).get(body.org)
    // Withdrawing both checks the invitation and uses it up, so it is gone after a refusal as
    // well. An unknown organisation ends in the same 404.
    if (!organisation?.withdraw(account.name))
      throw new Decline(404, say('邀请已失效', 'This invitation is no longer valid'))
    if (body.accept) organisation.add({ username: account.name })
    tellOffice(world, organisation, 'org')
  }),
}
