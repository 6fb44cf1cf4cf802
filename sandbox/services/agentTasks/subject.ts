/*
 * Bundles the endpoints and orders of agent tasks into one subject, which services/all.ts passes
 * to gather.
 */
import type { Subject } from '../../core/subject.ts'
import { cardEndpoints } from './card.ts'
import { taskEndpoints } from './endpoints.ts'
import { taskOrders } from './orders.ts'
import { privateActivityEndpoints } from './private.ts'

export const agentTasks: Subject = {
  endpoints: [taskEndpoints, cardEndpoints, privateActivityEndpoints],
  orders: [taskOrders],
}
