/*
 * Joins the attention endpoints, computer methods and orders into the subject that services/all.ts
 * gathers.
 */
import type { Subject } from '../../core/subject.ts'
import { attentionEndpoints } from './endpoints.ts'
import { attentionMethods } from './methods.ts'
import { attentionOrders } from './orders.ts'

export const attention: Subject = {
  endpoints: [attentionEndpoints],
  methods: [attentionMethods],
  orders: [attentionOrders],
}
