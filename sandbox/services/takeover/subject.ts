/*
 * Bundles one set of methods and one of orders as a Subject.
 */
import type { Subject } from '../../core/subject.ts'
import { takeoverMethods } from './methods.ts'
import { takeoverOrders } from './orders.ts'

export const takeover: Subject = { methods: [takeoverMethods], orders: [takeoverOrders] }
