import type { Subject } from '../../core/subject.ts'
import { interpretationEndpoints } from './endpoints.ts'
import { interpretationOrders } from './orders.ts'
import { interpretationSockets } from './socket.ts'

/** Interpreting between people who speak different languages. */
export const interpretation: Subject = {
  endpoints: [interpretationEndpoints],
  sockets: [interpretationSockets],
  orders: [interpretationOrders],
}
