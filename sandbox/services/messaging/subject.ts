import type { Subject } from '../../core/subject.ts'
import { messagingEndpoints } from './endpoints.ts'
import { messagingFrames } from './frames.ts'
import { groupEndpoints } from './groups.ts'
import { messagingOrders } from './orders.ts'
import { privateEndpoints } from './private.ts'
import { startMessaging } from './start.ts'

export const messaging: Subject = {
  endpoints: [messagingEndpoints, groupEndpoints, privateEndpoints],
  frames: [messagingFrames],
  orders: [messagingOrders],
  start: startMessaging,
}
