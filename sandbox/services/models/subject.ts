/*
 * Gathers the model endpoints, the computer's config, session and workspace methods, and the usage
 * order into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { sessionModelMethods } from './choices.ts'
import { configMethods } from './config.ts'
import { modelEndpoints } from './endpoints.ts'
import { usageOrders } from './usage.ts'
import { workspaceMethods } from './workspace.ts'

export const models: Subject = {
  endpoints: [modelEndpoints],
  methods: [configMethods, sessionModelMethods, workspaceMethods],
  orders: [usageOrders],
}
