import type { MultiNodeController } from '#relay/multiNodeController.ts'

export function IdentityGate(_: { ctl: MultiNodeController; onSignOut: () => void }) {
  return null
}
