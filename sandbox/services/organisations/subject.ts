import type { Subject } from '../../core/subject.ts'
import { fillArchive } from './approvals/archive.ts'
import { approvalEndpoints } from './approvals/endpoints.ts'
import { filingEndpoints } from './approvals/filing.ts'
import { typeEndpoints } from './approvals/types.ts'
import { organisationEndpoints } from './endpoints.ts'
import { memberEndpoints } from './members.ts'
import { organisationOrders } from './orders.ts'

export const organisations: Subject = {
  endpoints: [organisationEndpoints, memberEndpoints, filingEndpoints, typeEndpoints, approvalEndpoints],
  orders: [organisationOrders],
  start: fillArchive,
}
