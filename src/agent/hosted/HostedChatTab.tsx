import type { ReactNode } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { hostedChatFor } from './hostedChatFor.ts'
import { ChatColumn } from './screen/ChatColumn.tsx'
import { HostedChatScreen } from './screen/HostedChatScreen.tsx'

interface Props {
  ctl: MultiNodeController
  wide: boolean
  split: SplitLeft
  /** The tab bar, while it belongs under the composer. */
  bottom: ReactNode
}

/** A chat with a model on the relay, for which no computer is needed. */
export function HostedChatTab({ ctl, wide, split, bottom }: Props) {
  const chat = useController(ctl, hostedChatFor)
  return (
    <ListColumns wide={wide} split={split} open list={wide && <ChatColumn ctl={ctl} chat={chat} />}>
      <HostedChatScreen ctl={ctl} chat={chat} bottom={bottom} />
    </ListColumns>
  )
}
