/*
 * Joins the delegations' endpoints and orders into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { delegationEndpoints } from './endpoints.ts'
import { delegationOrders } from './orders.ts'

export const delegations: Subject = {
  endpoints: [delegationEndpoints],
  orders: [delegationOrders],
}
