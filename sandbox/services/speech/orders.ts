import { type Orders, order } from '../../core/order.ts'
import { anyText, count, flag, object, optional } from '../../core/shape.ts'
import { speechOf } from './state.ts'

export const speechOrders: Orders = {
  /** What speaks and listens from now on; `heard` is the text of every recording, empty for silence. */
  speech: order(
    object({ canStream: optional(flag), breaksAfter: optional(count), heard: optional(anyText) }),
    ({ canStream = true, breaksAfter, heard }, world) => {
      const speech = speechOf(world)
      Object.assign(speech, { canStream, breaksAfter, heard: heard ?? speech.heard })
    },
  ),
}
