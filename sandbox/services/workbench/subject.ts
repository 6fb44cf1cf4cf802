import type { Subject } from '../../core/subject.ts'
import { activityEndpoints, activityMethods } from './activity.ts'
import { workbenchEndpoints } from './endpoints.ts'
import { resultEndpoints } from './results.ts'
import { spaceEndpoints } from './spaces.ts'
import { taskEndpoints } from './tasks.ts'

export const workbench: Subject = {
  endpoints: [workbenchEndpoints, resultEndpoints, taskEndpoints, spaceEndpoints, activityEndpoints],
  methods: [activityMethods],
}
