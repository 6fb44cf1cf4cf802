/*
 * Joins the sticker endpoints and orders into one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { stickerEndpoints } from './endpoints.ts'
import { stickerOrders } from './orders.ts'

export const stickers: Subject = {
  endpoints: [stickerEndpoints],
  orders: [stickerOrders],
}
