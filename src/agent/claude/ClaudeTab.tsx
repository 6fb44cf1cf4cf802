import type { MultiNodeController } from '#relay/multiNodeController.ts'

interface Props {
  ctl: MultiNodeController
  wide: boolean
}

/** The Macs whose native coding sessions can be continued, and those sessions. */
export const ClaudeTab = (_: Props) => null
