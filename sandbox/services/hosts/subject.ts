/*
 * Joins the frames, methods and orders about computers into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { hostFrames } from './frames.ts'
import { systemMethods } from './methods.ts'
import { hostOrders } from './orders.ts'

export const hosts: Subject = {
  frames: [hostFrames],
  methods: [systemMethods],
  orders: [hostOrders],
}
