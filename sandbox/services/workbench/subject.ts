/*
 * Puts the workbench's endpoints, methods and orders together for the world to serve. All endpoint
 * tables but that of the notices go through withTroubles, so a trouble order neither delays nor
 * fails the notices.
 */
import type { Subject } from '../../core/subject.ts'
import { activityEndpoints, activityMethods } from './activity.ts'
import { assistantEndpoints } from './assistant.ts'
import { decisionEndpoints } from './decisions.ts'
import { noticeEndpoints } from './notices.ts'
import { workbenchOrders } from './orders.ts'
import { resultEndpoints } from './results.ts'
import { spaceEndpoints } from './spaces.ts'
import { busyWorkbench } from './start.ts'
import { taskEndpoints } from './tasks.ts'
import { troubleOrders, withTroubles } from './troubles.ts'

export const workbench: Subject = {
  endpoints: [
    ...[activityEndpoints, assistantEndpoints, decisionEndpoints, resultEndpoints, spaceEndpoints].map(
      withTroubles,
    ),
    withTroubles(taskEndpoints),
    noticeEndpoints,
  ],
  methods: [activityMethods],
  orders: [workbenchOrders, troubleOrders],
  // The account 'demo' must exist by now, since the `!` checks nothing at run time.
  start: (world) => void busyWorkbench(world, world.accounts.get('demo')!, ['lin', 'chen']),
}
