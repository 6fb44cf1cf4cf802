/*
 * Bundles the endpoints for people, avatars and bots with the friendship order and the start step
 * into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { avatarEndpoints } from './avatars.ts'
import { botEndpoints } from './bots.ts'
import { peopleEndpoints } from './endpoints.ts'
import { peopleOrders } from './orders.ts'
import { startPeople } from './start.ts'

export const people: Subject = {
  endpoints: [peopleEndpoints, avatarEndpoints, botEndpoints],
  orders: [peopleOrders],
  start: startPeople,
}
