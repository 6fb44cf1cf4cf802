import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Fetched, FetchedScreen } from '#ui/panes/Fetched.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import { useChatTitle } from '../useChatTitle.ts'
import type { PageProps } from './pages.ts'

/** It is as large as all the rest: the list of chats doesn't wait for it. */
export const chatPage = new FetchedScreen(
  async () => (await import('../chat/page/ImChatPage.tsx')).ImChatPage,
)

export function ChatPlace({ page: { visit }, wide, onBack }: PageProps<'chat'>) {
  const isThere = useStore(chatPage, ({ value }) => value !== undefined)
  const place = { visit, wide, onBack }
  return (
    <>
      {!isThere && <ComingHeader {...place} />}
      <Fetched screen={chatPage} waiting={<ConversationSkeleton transcript />} {...place} />
    </>
  )
}

type ComingProps = Pick<PageProps<'chat'>, 'wide' | 'onBack'> & Pick<PageProps<'chat'>['page'], 'visit'>

/** The way back from a chat whose page isn't there yet. */
function ComingHeader({ visit, wide, onBack }: ComingProps) {
  const { messaging } = useIm()
  const title = useChatTitle(visit.conv, messaging.chats.find(visit.conv))
  return <PageHeader title={title} closes={wide} onBack={onBack} />
}
