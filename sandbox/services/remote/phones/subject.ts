/*
 * Joins the phone methods and the phone orders into one Subject value.
 */
import type { Subject } from '../../../core/subject.ts'
import { phoneControlMethods } from './methods.ts'
import { phoneControlOrders } from './orders.ts'

export const phoneControl: Subject = { methods: [phoneControlMethods], orders: [phoneControlOrders] }
