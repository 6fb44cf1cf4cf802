import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, object, optional, text } from '../../core/shape.ts'
import { claimWorkspace, givingOf } from './state.ts'

export const cloudOrders: Orders = {
  /** Gives the account an assistant in the cloud; a plain one can be talked to, and no more. */
  cloud: order(
    object({ ...whose, plain: optional(flag) }),
    ({ account, plain = false }, world) => {
      const workspace = claimWorkspace(accountOf(world, account), world)
      workspace.computer.isPlain = plain
      return workspace.row()
    },
    { 'Give a cloud assistant': {} },
  ),

  /** Says how far assistants are given out: "open", "full", "unavailable" or "disabled". */
  cloudClaims: order(object({ ...whose, status: text }), ({ status }, world) => {
    Object.assign(givingOf(world), { claimsEnabled: status !== 'disabled', claimStatus: status })
  }),

  /** The assistant keeps stopping, and isn't started again by itself. */
  haltCloud: order(object({ ...whose, reason: text }), ({ account, reason }, world) => {
    const workspace = claimWorkspace(accountOf(world, account), world)
    workspace.state = 'error'
    workspace.recovery = {
      lastFailure: { reason, generation: workspace.generation },
      halted: { reason },
    }
  }),
}
