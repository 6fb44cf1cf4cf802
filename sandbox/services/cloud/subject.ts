/*
 * Bundles the HTTP endpoints and orders for cloud assistants into one Subject.
 */
import type { Subject } from '../../core/subject.ts'
import { cloudEndpoints } from './endpoints.ts'
import { cloudOrders } from './orders.ts'

export const cloud: Subject = {
  endpoints: [cloudEndpoints],
  orders: [cloudOrders],
}
