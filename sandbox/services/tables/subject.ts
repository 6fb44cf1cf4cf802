import type { Subject } from '../../core/subject.ts'
import { tableEndpoints } from './endpoints.ts'
import { tableOrders } from './orders.ts'
import { startTables } from './start.ts'

/** Tables in the cloud that several people edit. */
export const tables: Subject = {
  endpoints: [tableEndpoints],
  orders: [tableOrders],
  start: startTables,
}
