import type { Subject } from '../../core/subject.ts'
import { notebookEndpoints } from './endpoints.ts'
import { notebookOrders } from './orders.ts'
import { startNotebook } from './start.ts'

/** Personal notes, in step on all devices of an account. */
export const notebook: Subject = {
  endpoints: [notebookEndpoints],
  orders: [notebookOrders],
  start: startNotebook,
}
