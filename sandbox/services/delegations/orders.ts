/*
 * Sets up delegations on demand: by a real hand-over, by writing one straight into a wanted state,
 * or by clearing them out. All three orders end up in the list that delegationsOf keeps for the
 * account, which is also what the endpoints read.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { mainSessionId } from '../../assistant/session.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { handOver } from './handOver.ts'
import { addDelegation, delegationsOf } from './state.ts'

/**
 * Picks the account's first computer that has a colleague, and the first colleague on it. The
 * search guarantees at least one, which is why the index [0] can be asserted.
 */
function placesOf(world: World, name: string | undefined) {
  const account = accountOf(world, name)
  const computer = account.computers.find((one) => colleaguesOf(one).length > 0)
  if (!computer) throw new ShapeError(`${account.name} has no AI colleague`)
  return { account, computer, colleague: colleaguesOf(computer)[0]! }
}

export const delegationOrders: Orders = {
  /** The assistant gives its first colleague a task, who carries it out. */
  delegate: order(
    object({ ...whose, task: text }),
    ({ account, task }, world) => {
      const { colleague, computer } = placesOf(world, account)
      const assistant = assistantOf(computer)
      const from = assistant.findOrOpen(mainSessionId, 'workspace')
      return { id: handOver(assistant, from, colleague, task).delegation.id }
    },
    { 'A colleague gets a task': { task: '把这周的三条进展写成周报，每条一句话。' } },
  ),

  /** One that stands as it is told to: a new one, or that with the given id. */
  delegation: order(
    object({
      ...whose,
      id: optional(text),
      task: optional(text),
      status: oneOf('queued', 'running', 'done', 'failed'),
      outcome: optional(oneOf('done', 'failed', 'interrupted')),
      note: optional(text),
    }),
    ({ account: name, id, task = '核对退款单', ...state }, world) => {
      // Taking task out leaves only status, outcome and note in state. A task given along with a
      // known id therefore changes nothing; it is used for new delegations only.
      const { account, colleague, computer } = placesOf(world, name)
      const known = delegationsOf(account).find((one) => one.id === id)
      // Without an id nothing is found and a new delegation is made; an id that matches nothing is
      // refused instead of creating one.
      if (id && !known) throw new ShapeError(`there is no delegation ${id}`)
      const delegation =
        known ??
        addDelegation(account, {
          fromHostId: computer.device,
          fromSessionId: mainSessionId,
          fromWorld: 'workspace',
          fromLabel: '助理',
          colleagueId: colleague.id,
          colleagueName: colleague.name,
          colleagueTitle: colleague.title,
          toHostId: computer.device,
          toSessionId: colleague.sessionId,
          task,
        })
      // Written directly and not through report, which would ignore a delegation that has ended.
      // This way a 'done' one can be set back to 'running'.
      Object.assign(delegation, state, { updatedAt: world.clock.now() })
      return { id: delegation.id }
    },
    {
      'A delegation waits': { status: 'queued' },
      'A delegation fails': { status: 'failed', note: '表格打不开' },
    },
  ),

  /** The relay tidies up what has ended. */
  forgetDelegations: order(object({ ...whose, all: optional(flag) }), ({ account, all }, world) => {
    const rows = delegationsOf(accountOf(world, account))
    const kept = all ? [] : rows.filter(({ status }) => status === 'queued' || status === 'running')
    // Changes the account's own array in place, since assigning a new one to rows would leave the
    // stored list as it was. With three rows of which one is running, splice(0, 3, running) leaves
    // just that one.
    rows.splice(0, rows.length, ...kept)
  }),
}
