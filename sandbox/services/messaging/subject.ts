import type { Subject } from '../../core/subject.ts'
import { botAccountEndpoints } from './botAccounts.ts'
import { botRuntimeEndpoints, botRuntimeOrders } from './botRuntimes.ts'
import { messagingEndpoints } from './endpoints.ts'
import { messagingFrames } from './frames.ts'
import { groupEndpoints } from './groups.ts'
import { liveOrders } from './liveOrders.ts'
import { messagingOrders } from './orders.ts'
import { privateEndpoints } from './private.ts'
import { searchEndpoints } from './search.ts'
import { showOrders } from './showOrders.ts'
import { startMessaging } from './start.ts'
import { todoEndpoints, todoOrders } from './todos.ts'

export const messaging: Subject = {
  endpoints: [
    messagingEndpoints,
    groupEndpoints,
    privateEndpoints,
    searchEndpoints,
    todoEndpoints,
    botAccountEndpoints,
    botRuntimeEndpoints,
  ],
  frames: [messagingFrames],
  orders: [messagingOrders, liveOrders, showOrders, todoOrders, botRuntimeOrders],
  start: startMessaging,
}
