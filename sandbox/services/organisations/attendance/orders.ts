import { organisation as juniper } from '../../../core/cast.ts'
import { accountOf, type Orders, order, whose } from '../../../core/order.ts'
import { count, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { approvalsOf } from '../approvals/Approvals.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { attendanceOf } from './Attendance.ts'
import { dayAfter } from './workingDay.ts'

const where = { ...whose, org: optional(text) }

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
      const others = attendance.groups.filter((group) => group.id !== id)
      attendance.groups.splice(0, attendance.groups.length, ...others, {
        ...others[0]!,
        id,
        name: '个人班次',
        ...rule,
      })
      attendance.placed.set(name, id)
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

  /** Has a business trip approved that takes from yesterday until tomorrow. */
  trip: order(
    object({ ...where, place: optional(text) }),
    ({ account, org, place = '杭州' }, world) => {
      const organisation = officeIn(world, org)
      const { name } = accountOf(world, account)
      const { today } = attendanceOf(world, organisation)
      const approvals = approvalsOf(world, organisation)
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
