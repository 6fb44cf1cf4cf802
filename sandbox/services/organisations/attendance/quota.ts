/*
 * Keeps the leave allowances of each organisation and lets members read them and administrators
 * change them. The rows are made when an organisation is first asked about and then stay in the
 * world's state, so a change made by one request is seen by the next. A row holds only a starting
 * figure for used hours; the approved leave requests of the running year are added whenever the
 * usage is needed. Both changing endpoints go through adminOffice and announce the change to the
 * organisation.
 */
import { Decline, type Endpoints, signedIn } from '../../../core/endpoint.ts'
import { count, number, object, oneOf, optional, ShapeError, text, trimmed } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import { approvalsOf } from '../approvals/Approvals.ts'
import { type Organisation, tellOffice } from '../state.ts'
import { adminOffice, officeOf } from '../visit.ts'
import { workingDayOf } from './workingDay.ts'

interface Quota {
  memberId: string
  who: { username: string; realName: string }
  kind: string
  membership: 'current' | 'former'
  totalHours: number
  usedHours: number
}

/** How much leave people have. */
class Quotas {
  /**
   * This is handed out as a display setting; totals and usage stay in hours whatever it is set to.
   */
  hoursPerDay = 8
  readonly rows: Quota[] = []

  constructor({ departments, people }: Organisation) {
    // An organisation that has no departments when it is first asked about starts without
    // allowances and gets them one by one through the endpoint.
    if (departments.length === 0) return
    for (const [at, { id, realName, username }] of people.entries()) {
      const row = { memberId: id, who: { username, realName }, membership: 'current' as const }
      // The second person gets 84 used of 80 hours, so that an overdrawn allowance occurs. The
      // others follow the remainder: the third has 8 used, and the sixteenth is back at 0.
      this.rows.push({ ...row, kind: '年假', totalHours: 80, usedHours: at === 1 ? 84 : (at * 4) % 60 })
    }
    // Somebody who has left is not among the people, so this row carries its own names and is
    // found by scope or member id.
    const former = { memberId: 'member-former', who: { username: 'linmo', realName: '林陌' } }
    this.rows.push({ ...former, kind: '年假', membership: 'former', totalHours: 40, usedHours: 12 })
  }
}

const all = stateOf((_: World) => new Map<string, Quotas>())

/**
 * The rows reflect the people at the first call. Whoever joins later has no row until an
 * administrator sets one.
 */
function quotasOf(world: World, organisation: Organisation) {
  const quotas = all(world).get(organisation.id) ?? new Quotas(organisation)
  all(world).set(organisation.id, quotas)
  return quotas
}

/** What was taken before the app's approvals, and the leave that they have given this year. */
function usedHours(world: World, organisation: Organisation, { kind, usedHours, who }: Quota) {
  // The start date alone decides the year, so leave that begins in December counts wholly for the
  // old year.
  const given = approvalsOf(world, organisation).all.filter(
    ({ form, initiator, status, type }) =>
      type.name === '请假' &&
      status === 'approved' &&
      initiator === who.username &&
      form.kind === kind &&
      String(form.start).startsWith(String(yearAt(world))),
  )
  // The form's length is in minutes: a request of 540 adds 9 hours to the starting figure.
  return given.reduce((sum, { form }) => sum + Number(form.length) / 60, usedHours)
}

/**
 * The year turns with the working day, at four in the morning in China. At 03:00 on 1 January the
 * shifted time is still 23:00 on 31 December, so the old year holds.
 */
const yearAt = (world: World) => Number(workingDayOf(world.clock.now()).slice(0, 4))

export const quotaEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/leave-quota': signedIn(
    {
      query: object({
        unit: oneOf('hours'),
        who: oneOf('all', 'me'),
        scope: oneOf('current', 'former'),
      }),
    },
    (visit) => {
      // Asking for everybody's leave takes the stricter way in; one's own needs only officeOf.
      const { organisation } = visit.query.who === 'all' ? adminOffice(visit) : officeOf(visit)
      const { isAdmin, me } = officeOf(visit)
      const { hoursPerDay, rows } = quotasOf(visit.world, organisation)
      const seen = rows.filter(
        ({ membership, memberId }) =>
          membership === visit.query.scope && (visit.query.who === 'all' || memberId === me.id),
      )
      // The old reply knows days instead of hours, at a fixed eight hours a day: 80 hours become
      // 10. The hoursPerDay setting has no effect on it.
      if (organisation.isOld)
        return { quotas: seen.map(({ totalHours, who }) => ({ who, total: totalHours / 8 })) }
      return {
        unit: 'hours',
        year: yearAt(visit.world),
        quotas: seen.map((row) => {
          const used = usedHours(visit.world, organisation, row)
          // What is left may be negative: 80 hours with 84 used gives -4.
          return { ...row, unit: 'hours', usedHours: used, leftHours: row.totalHours - used }
        }),
        display: { hoursPerDay, canManage: isAdmin },
      }
    },
  ),

  'POST /app/oa/orgs/:org/leave-quota': signedIn(
    {
      body: object({
        username: optional(trimmed),
        memberId: optional(text),
        kind: trimmed,
        year: optional(count),
        hours: number,
      }),
    },
    (visit) => {
      const { organisation } = adminOffice(visit)
      const { hours, kind, memberId, username, year } = visit.body
      const { rows } = quotasOf(visit.world, organisation)
      // The two negations are equal when both names are given or neither is, and an empty string
      // counts as not given.
      if (!username === !memberId) throw new ShapeError('body must name somebody in exactly one way')
      // By member id a row can only be deleted, and only for the running year. The code below
      // relies on this: whoever gets past the deletion branch was named by username.
      if (memberId && (hours !== -1 || year !== yearAt(visit.world)))
        throw new ShapeError('body may only delete what a former member had this year')
      const member = username ? organisation.member(username) : undefined
      if (username && !member) throw new Decline(404, visit.say('没有这位成员', 'No such member'))
      const id = memberId ?? member!.id
      const known = rows.find((row) => row.memberId === id && row.kind === kind)
      // An amount of -1 means deletion; other amounts replace the total or make a new row.
      if (hours === -1) {
        if (!known) throw new Decline(404, visit.say('没有这条额度', 'No such allowance'))
        // The check covers the starting figure as well as approved requests, and applies only to
        // current members. A former member's row goes even though hours were used.
        if (username && usedHours(visit.world, organisation, known) > 0)
          throw new Decline(409, visit.say('额度已使用，不能删除', 'This allowance has been used'))
        rows.splice(rows.indexOf(known), 1)
      } else if (known) known.totalHours = hours
      else {
        // Only a request with a username gets here, so both the name and the member are present.
        const who = { username: username!, realName: member!.realName }
        rows.push({ memberId: id, who, kind, membership: 'current', totalHours: hours, usedHours: 0 })
      }
      tellOffice(visit.world, organisation, 'org')
    },
  ),

  'POST /app/oa/orgs/:org/leave-display': signedIn({ body: object({ hoursPerDay: number }) }, (visit) => {
    const { organisation } = adminOffice(visit)
    const { hoursPerDay } = visit.body
    // Zero is refused and 168 itself is still accepted.
    if (hoursPerDay <= 0 || hoursPerDay > 168) throw new ShapeError('body.hoursPerDay must be up to 168')
    quotasOf(visit.world, organisation).hoursPerDay = hoursPerDay
    tellOffice(visit.world, organisation, 'org')
    return { hoursPerDay, canManage: true }
  }),
}
