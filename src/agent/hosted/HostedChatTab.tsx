import type { ReactNode } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

interface Props {
  ctl: MultiNodeController
  /** The tab bar, which belongs under the composer. */
  bottom: ReactNode
}

/** A chat with a model on the relay, for which no computer is needed. */
export const HostedChatTab = ({ bottom }: Props) => bottom
