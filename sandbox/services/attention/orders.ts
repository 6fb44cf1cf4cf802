import { assistantOf } from '../../assistant/assistantOf.ts'
import { computerOf, type Orders, order, which } from '../../core/order.ts'
import { object } from '../../core/shape.ts'

export const attentionOrders: Orders = {
  /** Another device of the user answers whatever the computer waits for. */
  answerElsewhere: order(object(which), ({ account, device }, world) => {
    const { asks } = assistantOf(computerOf(world, account, device))
    for (const { id, kind, state } of asks.items) {
      if (state !== 'pending') continue
      const allowed = { behavior: 'allow', scope: 'once' } as const
      asks.answer(id, kind, kind === 'permission' ? allowed : { selected: [] })
    }
  }),
}
