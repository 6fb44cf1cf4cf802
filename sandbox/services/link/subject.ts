/*
 * Joins the link's frames and orders into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { linkFrames } from './frames.ts'
import { linkOrders } from './orders.ts'

export const link: Subject = {
  frames: [linkFrames],
  orders: [linkOrders],
}
