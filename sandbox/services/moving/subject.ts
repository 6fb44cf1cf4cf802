/*
 * Joins the endpoints, methods and orders of moving into one subject for the sandbox.
 */
import type { Subject } from '../../core/subject.ts'
import { handoverEndpoints } from './endpoints.ts'
import { mobilityMethods } from './methods.ts'
import { movingOrders } from './orders.ts'

export const moving: Subject = {
  endpoints: [handoverEndpoints],
  methods: [mobilityMethods],
  orders: [movingOrders],
}
