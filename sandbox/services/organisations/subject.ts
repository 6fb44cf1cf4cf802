import type { Subject } from '../../core/subject.ts'
import { organisationEndpoints } from './endpoints.ts'
import { memberEndpoints } from './members.ts'
import { organisationOrders } from './orders.ts'

export const organisations: Subject = {
  endpoints: [organisationEndpoints, memberEndpoints],
  orders: [organisationOrders],
}
