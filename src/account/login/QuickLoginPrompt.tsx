/*
 * Renders nothing; the controller it is given goes unused.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'

export function QuickLoginPrompt(_: { ctl: MultiNodeController }) {
  return null
}
