/*
 * Gathers the colleague endpoints, the API key endpoints, the methods and the orders into the one
 * `Subject` exported here.
 */
import type { Subject } from '../../core/subject.ts'
import { apiKeyEndpoints } from './apiKeys.ts'
import { colleagueEndpoints } from './endpoints.ts'
import { colleagueMethods } from './methods.ts'
import { colleagueOrders } from './orders.ts'

export const colleagues: Subject = {
  endpoints: [colleagueEndpoints, apiKeyEndpoints],
  methods: [colleagueMethods],
  orders: [colleagueOrders],
}
