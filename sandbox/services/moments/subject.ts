/*
 * Bundles the endpoints and orders of moments into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { momentEndpoints } from './endpoints.ts'
import { momentOrders } from './orders.ts'

export const moments: Subject = {
  endpoints: [momentEndpoints],
  orders: [momentOrders],
}
