/*
 * Joins the methods and orders of the remote desktop into one subject.
 */
import type { Subject } from '../../../core/subject.ts'
import { remoteDesktopMethods } from './methods.ts'
import { remoteDesktopOrders } from './orders.ts'

export const remoteDesktop: Subject = { methods: [remoteDesktopMethods], orders: [remoteDesktopOrders] }
