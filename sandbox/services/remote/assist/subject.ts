/*
 * Gathers the endpoints, frames and orders of remote assistance into one subject.
 */
import type { Subject } from '../../../core/subject.ts'
import { assistanceEndpoints } from './endpoints.ts'
import { assistanceFrames } from './frames.ts'
import { assistanceOrders } from './orders.ts'

export const remoteAssistance: Subject = {
  endpoints: [assistanceEndpoints],
  frames: [assistanceFrames],
  orders: [assistanceOrders],
}
