/*
 * Gathers eight tables of methods and one table of orders into a single subject. Each method table
 * passes through inItsWorld on its way in, while the orders are listed as they are.
 */
import type { Subject } from '../../core/subject.ts'
import { agentMethods } from './agent.ts'
import { audioMethods } from './audio.ts'
import { deliveryMethods } from './deliveries.ts'
import { imageMethods } from './images.ts'
import { inItsWorld } from './inItsWorld.ts'
import { conversationOrders } from './orders.ts'
import { projectMethods } from './projects.ts'
import { queueMethods } from './queue.ts'
import { sessionMethods } from './sessions.ts'
import { taskMethods } from './tasks.ts'

export const conversations: Subject = {
  methods: [
    agentMethods,
    audioMethods,
    deliveryMethods,
    imageMethods,
    projectMethods,
    queueMethods,
    sessionMethods,
    taskMethods,
  ].map(inItsWorld),
  orders: [conversationOrders],
}
