import type { LoginConfigResult } from '#relay/loginConfig.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

interface Props {
  ctl: MultiNodeController
  connected: boolean
  config: LoginConfigResult | undefined
}

export function PrivacyGuide(_: Props) {
  return null
}
