/*
 * Bundles the method and order tables of this directory into one Subject.
 */
import type { Subject } from '../../core/subject.ts'
import { claudeMethods } from './methods.ts'
import { claudeOrders } from './orders.ts'

export const claude: Subject = { methods: [claudeMethods], orders: [claudeOrders] }
