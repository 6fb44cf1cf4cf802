/*
 * Bundles the version endpoints and the order that changes their answers.
 */
import type { Subject } from '../../core/subject.ts'
import { versionEndpoints } from './endpoints.ts'
import { versionOrders } from './orders.ts'

export const versions: Subject = {
  endpoints: [versionEndpoints],
  orders: [versionOrders],
}
