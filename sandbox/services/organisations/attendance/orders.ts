/*
 * Carries out control orders that set up attendance situations in a simulated organisation: a
 * personal shift, a long record, a reminder, an approved trip. Each order finds its organisation
 * through officeIn and takes that organisation's attendance from the world, so orders given one
 * after another build on the same state. The shift, years and trip orders end by announcing the
 * change through tellOffice, while attendanceNotice changes no attendance and pushes a finished
 * message to one account.
 */
import { organisation as juniper } from '../../../core/cast.ts'
import { accountOf, type Orders, order, whose } from '../../../core/order.ts'
import { count, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { approvalsOf } from '../approvals/Approvals.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { attendanceOf } from './Attendance.ts'
import { dayAfter } from './workingDay.ts'

/**
 * The organisation may be left out; officeIn then takes the one with juniper's id.
 */
const where = { ...whose, org: optional(text) }

const notices = {
  pre_in: ['该打上班卡了', '上班时间快到了，记得打卡。'],
  post_out: ['下班了', '别忘了打下班卡。'],
  flex_done: ['今天的工时已满', '可以打下班卡了。'],
  missed: ['有一次打卡缺失', '请核对当天的记录，需要时申请补卡。'],
  digest: ['考勤日报', '看看团队这一天的出勤情况。'],
} as const

/**
 * The default stands in only for a missing id. An id that names no organisation throws, so a
 * mistyped order cannot land in another organisation.
 */
function officeIn(world: World, id = juniper.id): Organisation {
  const organisation = organisationsIn(world).get(id)
  if (!organisation) throw new ShapeError(`there is no organisation ${id}`)
  return organisation
}

export const attendanceOrders: Orders = {
  /** Gives somebody working hours of their own, or frees them from clocking in. */
  shift: order(
    object({
      ...where,
      mode: optional(oneOf('fixed', 'flex')),
      workStart: optional(text),
      workEnd: optional(text),
      workdays: optional(listOf(count)),
      requiredMinutes: optional(count),
      exempt: optional(flag),
    }),
    ({ account, exempt = false, org, ...rule }, world) => {
      const organisation = officeIn(world, org)
      const attendance = attendanceOf(world, organisation)
      const { name } = accountOf(world, account)
      const id = `shift-${name}`
      // An earlier group of the same id is taken out first, so repeating the order replaces the
      // personal shift instead of adding a second one. The first remaining group then serves as
      // the template for what the order leaves open, which is why at least one other group must
      // exist.
      const others = attendance.groups.filter((group) => group.id !== id)
      attendance.groups.splice(0, attendance.groups.length, ...others, {
        ...others[0]!,
        id,
        name: '个人班次',
        ...rule,
      })
      // The id set here must equal that of the group added above, since it is the link from the
      // person to the shift.
      attendance.placed.set(name, id)
      // Exemption defaults to false, so a later shift order that doesn't mention it also ends an
      // earlier exemption.
      if (exempt) attendance.exempt.add(name)
      else attendance.exempt.delete(name)
      tellOffice(world, organisation, 'notice', { to: [name] })
    },
    { 'A night shift': { workStart: '18:00', workEnd: '02:00', workdays: [0, 1, 2, 3, 4, 5, 6] } },
  ),

  /** Everybody at an organisation has clocked in for two years. */
  years: order(object({ org: text }), ({ org }, world) => {
    const organisation = officeIn(world, org)
    attendanceOf(world, organisation).remember()
    tellOffice(world, organisation, 'notice')
  }),

  /** Reminds somebody of a punch, or tells a manager how a day went; today's unless told otherwise. */
  attendanceNotice: order(
    object({
      ...where,
      kind: oneOf('pre_in', 'post_out', 'flex_done', 'missed', 'digest'),
      daysAgo: optional(count),
    }),
    ({ account, daysAgo = 0, kind, org }, world) => {
      const organisation = officeIn(world, org)
      // Counts back from the attendance's own today: with 2026-07-03 and daysAgo 1 this gives
      // 2026-07-02, and with 0 the day itself.
      const day = dayAfter(attendanceOf(world, organisation).today, -daysAgo)
      // Colons separate the parts of the route, so the id is encoded to keep a colon within it
      // from looking like a separator.
      const route = `oa-att:${encodeURIComponent(organisation.id)}:${day}`
      const [title, body] = notices[kind]
      const about = { org: organisation.id, day, kind, title, body, route }
      world.relay.push(accountOf(world, account), { t: 'oa', event: 'att-notice', ...about })
    },
    { 'Yesterday a punch was missing': { kind: 'missed', daysAgo: 1 } },
  ),

  /** Has a business trip approved that takes from yesterday until tomorrow. */
  trip: order(
    object({ ...where, place: optional(text) }),
    ({ account, org, place = '杭州' }, world) => {
      const organisation = officeIn(world, org)
      const { name } = accountOf(world, account)
      const { today } = attendanceOf(world, organisation)
      const approvals = approvalsOf(world, organisation)
      // The owner is the sole approver of the sole step, so the decision below has to be made in
      // the owner's name. The trip spans three days, from the day before today to the day after.
      const approval = approvals.file({
        type: organisation.types.find((type) => type.name === '出差')!,
        initiator: name,
        steps: [{ approvers: [organisation.owner.username], mode: 'all' }],
        form: { place, start: dayAfter(today, -1), end: dayAfter(today) },
      })
      approvals.decide(approval, organisation.owner.username, 'approved', '')
      tellOffice(world, organisation, 'notice', { to: [name] })
      return { approval: approval.id }
    },
    { 'A business trip': {} },
  ),
}
