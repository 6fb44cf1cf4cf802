import type { Subject } from '../../core/subject.ts'
import { speechEndpoints } from './endpoints.ts'
import { speechOrders } from './orders.ts'

/** Reading texts aloud, and writing down what was said. */
export const speech: Subject = { endpoints: [speechEndpoints], orders: [speechOrders] }
