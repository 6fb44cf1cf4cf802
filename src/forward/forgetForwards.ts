import { forgetPendingForwards } from './ledger/ForwardLedger.ts'
import { forgetForwardRecents } from './picker/recents.ts'

/** Forgets to whom something was forwarded, and what hasn't arrived. */
export function forgetForwards() {
  forgetForwardRecents()
  forgetPendingForwards()
}
