/*
 * Chooses between a notice to sign in and the relay's chat, by the account state of the
 * controller. Both branches get the same controller-derived chat and the tab bar: the notice has
 * the bar after it, while the chat screen is handed it to place itself.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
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

/** Chats with a model on the relay, for which no computer is needed. */
export function HostedChatTab({ ctl, wide, split, bottom }: Props) {
  // Both hooks run before the early return, as React needs the same hooks in the same order when
  // the user signs in or out.
  const chat = useController(ctl, hostedChatFor)
  // Either one is enough; an empty string counts as none.
  const isSignedIn = useController(ctl, ({ account, username }) => Boolean(account || username))
  if (!isSignedIn) {
    return (
      <>
        <SignedOut />
        {bottom}
      </>
    )
  }
  // On a narrow screen `list` is `false`, so no `ChatColumn` is mounted.
  return (
    <ListColumns wide={wide} split={split} open list={wide && <ChatColumn ctl={ctl} chat={chat} />}>
      <HostedChatScreen ctl={ctl} chat={chat} bottom={bottom} />
    </ListColumns>
  )
}

function SignedOut() {
  const tr = useTr()
  const how = tr('登录后即可直接聊天,电脑不在线也可用,记录跟着账号走。')
  return (
    <>
      <PageHeader title={tr('纯聊天')} />
      <EmptyState scene="message" text={`${tr('请先登录中继账号')}\n${how}`} />
    </>
  )
}
