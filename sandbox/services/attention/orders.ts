/*
 * Raises requests on a computer, interrupts them, or answers them as another device would. All of
 * it goes through the asks of the computer's assistant, the same ones that attention.list reads.
 * The run id "r-order" links raising with interrupting.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { accountOf, computerOf, type Orders, order, which } from '../../core/order.ts'
import { object, oneOf, optional, record, text } from '../../core/shape.ts'
import { workspacesOf } from '../cloud/state.ts'

/**
 * Stands in when the order brings no request of its own, whichever kind it has.
 */
const request = {
  title: '发布官网',
  description: '会替换线上的文件。',
  command: 'npm run deploy',
}

export const attentionOrders: Orders = {
  /** Has a computer wait for an answer that none of its conversations shows. */
  ask: order(
    object({
      ...which,
      kind: oneOf('permission', 'question'),
      request: optional(record),
      label: optional(text),
      sessionId: optional(text),
    }),
    ({ account, device, kind, label, sessionId = 'workspace-main', request: asked = request }, world) => {
      // Cloud workspaces are searched first, by their hostDeviceId; computerOf is asked only if
      // none matches.
      const inCloud = workspacesOf(accountOf(world, account)).find((cloud) => cloud.hostDeviceId === device)
      const { asks } = assistantOf(inCloud?.computer ?? computerOf(world, account, device))
      // The runId has to be the one that interruptAsks names, or the request couldn't be stopped
      // there.
      const origin = { world: 'workspace', sessionId, runId: 'r-order', ...(label && { label }) }
      return asks.raise(kind, asked, origin)
    },
    { 'Ask for permission': { device: 'pc-studio', kind: 'permission' } },
  ),

  /** Stops whatever such a request belongs to. */
  interruptAsks: order(object(which), ({ account, device }, world) =>
    assistantOf(computerOf(world, account, device)).asks.interrupt('r-order'),
  ),

  /** Another device of the user answers whatever the computer waits for. */
  answerElsewhere: order(object(which), ({ account, device }, world) => {
    const { asks } = assistantOf(computerOf(world, account, device))
    for (const { id, kind, state } of asks.items) {
      if (state !== 'pending') continue
      const allowed = { behavior: 'allow', scope: 'once' } as const
      // A permission is allowed once; a question gets an answer with nothing selected.
      asks.answer(id, kind, kind === 'permission' ? allowed : { selected: [] })
    }
  }),
}
