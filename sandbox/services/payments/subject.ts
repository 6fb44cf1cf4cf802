/*
 * Joins the payment endpoints and control orders into one subject, with no start step.
 */
import type { Subject } from '../../core/subject.ts'
import { paymentEndpoints } from './endpoints.ts'
import { paymentOrders } from './orders.ts'

export const payments: Subject = {
  endpoints: [paymentEndpoints],
  orders: [paymentOrders],
}
