/*
 * Gathers what the sandbox offers for organisations into one subject: the endpoint tables for
 * members, approvals, attendance and papers, the control orders, and the start step that fills a
 * new world. Endpoints and orders are only listed here, while their handlers and the fillers share
 * state through the world they are given.
 */
import type { Subject } from '../../core/subject.ts'
import { fillArchive } from './approvals/archive.ts'
import { approvalEndpoints } from './approvals/endpoints.ts'
import { filingEndpoints } from './approvals/filing.ts'
import { typeEndpoints } from './approvals/types.ts'
import { dailyEndpoints } from './attendance/daily.ts'
import { attendanceEndpoints } from './attendance/endpoints.ts'
import { fillAttendance } from './attendance/fillAttendance.ts'
import { attendanceGroupEndpoints } from './attendance/groups.ts'
import { attendanceOrders } from './attendance/orders.ts'
import { quotaEndpoints } from './attendance/quota.ts'
import { organisationEndpoints } from './endpoints.ts'
import { fillCamp } from './fillCamp.ts'
import { memberEndpoints } from './members.ts'
import { organisationOrders } from './orders.ts'
import { announcementEndpoints } from './papers/announcements.ts'
import { fillPapers } from './papers/fillPapers.ts'
import { fillPayroll, payrollOrders, payslipEndpoints } from './papers/payslips.ts'
import { reportEndpoints } from './papers/reports.ts'

export const organisations: Subject = {
  endpoints: [
    organisationEndpoints,
    memberEndpoints,
    filingEndpoints,
    typeEndpoints,
    approvalEndpoints,
    attendanceEndpoints,
    attendanceGroupEndpoints,
    dailyEndpoints,
    quotaEndpoints,
    announcementEndpoints,
    reportEndpoints,
    payslipEndpoints,
  ],
  orders: [organisationOrders, payrollOrders, attendanceOrders],
  // The fillers run one after another on the same world, so each finds what the earlier ones have
  // written there. Keep this order unless you have checked that no filler reads the work of one
  // before it.
  start(world) {
    fillArchive(world)
    fillPapers(world)
    fillPayroll(world)
    fillAttendance(world)
    fillCamp(world)
  },
}
