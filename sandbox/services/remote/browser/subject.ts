/*
 * Joins the browser's methods and the orders that steer it into one subject.
 */
import type { Subject } from '../../../core/subject.ts'
import { browserViewerMethods } from './methods.ts'
import { browserViewerOrders } from './orders.ts'

export const browserViewer: Subject = { methods: [browserViewerMethods], orders: [browserViewerOrders] }
