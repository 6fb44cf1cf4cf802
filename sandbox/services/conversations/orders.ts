import { assistantOf } from '../../assistant/assistantOf.ts'
import { Past } from '../../assistant/history/past.ts'
import { mainSessionId } from '../../assistant/session.ts'
import { computerOf, type Orders, order, which } from '../../core/order.ts'
import { count, object, ShapeError, text } from '../../core/shape.ts'

export const conversationOrders: Orders = {
  /** Puts so many exchanges in front of what a computer's assistant and the user said to each other. */
  past: order(object({ ...which, exchanges: count }), ({ account, device, exchanges }, world) => {
    const assistant = assistantOf(computerOf(world, account, device))
    const main = assistant.find(mainSessionId)!
    const past = new Past('longer', world.clock.now() - 90 * 86_400_000)
    for (let n = 1; n <= exchanges; n++) past.user(`第 ${n} 问`).reply(`第 ${n} 答`)
    main.startOver([...past.messages, ...main.messages])
    assistant.changed(main)
  }),

  /** Gives a conversation another title, as somebody at the computer would. */
  retitle: order(
    object({ ...which, session: text, title: text }),
    ({ account, device, session: id, title }, world) => {
      const assistant = assistantOf(computerOf(world, account, device))
      const session = assistant.find(id)
      if (!session) throw new ShapeError(`there is no conversation ${id}`)
      session.title = title
      session.touch()
      assistant.changed(session)
    },
  ),
}
