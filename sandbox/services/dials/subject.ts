import type { Subject } from '../../core/subject.ts'
import { dialEndpoints } from './endpoints.ts'
import { dialOrders } from './orders.ts'

/** Telephone calls that assistants place for people: the relay's service, and whoever is called. */
export const dials: Subject = { endpoints: [dialEndpoints], orders: [dialOrders] }
