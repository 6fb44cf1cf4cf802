/*
 * Joins the pet endpoints and the order that makes pets.
 */
import type { Subject } from '../../core/subject.ts'
import { petEndpoints } from './endpoints.ts'
import { petOrders } from './orders.ts'

export const pets: Subject = { endpoints: [petEndpoints], orders: [petOrders] }
