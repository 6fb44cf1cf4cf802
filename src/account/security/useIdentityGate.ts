import { useState, useSyncExternalStore } from 'react'
import { IdentityGate } from '#relay/http/IdentityGate.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** Whether the user has to bind a phone number first; `bound` is called once that is done. */
export function useIdentityGate(ctl: MultiNodeController) {
  const [gate] = useState(() => new IdentityGate(ctl))
  const view = useSyncExternalStore(gate.subscribe, gate.snapshot)
  return { ...view, bound: gate.bound.bind(gate) }
}
