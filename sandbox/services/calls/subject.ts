import type { Subject } from '../../core/subject.ts'
import { callMethods } from './host/methods.ts'
import { callHostOrders } from './host/orders.ts'
import { callOrders } from './orders.ts'
import { callSockets } from './socket.ts'

/** Talking to the assistant: the speech service, and what a computer does for a call. */
export const calls: Subject = {
  sockets: [callSockets],
  methods: [callMethods],
  orders: [callOrders, callHostOrders],
}
