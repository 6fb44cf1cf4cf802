import { useContext, useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { cancelNotification } from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { approvalTag } from '#shared/im/noticeTags.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { PaneActiveContext, useBackHandler, useOverlayOpen, useSubscreenOpen } from '#ui/layers/back.ts'
import { Fetched, FetchedScreen } from '#ui/panes/Fetched.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { useStore } from '#ui/useStore.ts'
import type { ChatVisit } from './chat/ChatVisit.ts'
import { type Messaging, messagingFor } from './data/Messaging.ts'
import { ImHome } from './home/ImHome.tsx'
import { type Im, ImContext, useIm } from './Im.ts'
import { OpenRequests } from './places/OpenRequests.ts'
import { Places } from './places/Places.ts'
import { pageOf } from './places/pages.ts'
import { type Layer, screenOf } from './places/screenOf.ts'
import { useChatTitle } from './useChatTitle.ts'

/** It is as large as all the rest: the list of chats doesn't wait for it. */
const chatPage = new FetchedScreen(async () => (await import('./chat/page/ImChatPage.tsx')).ImChatPage)
const listFirstMs = 500

interface Props {
  ctl: MultiNodeController
  wide: boolean
  split: SplitLeft
}

/** The chats tab. Whoever signs in next gets another one. */
export function MobileIM(props: Props) {
  const messaging = useController(props.ctl, messagingFor)
  return <SignedInIm key={messaging.signIn.me} {...props} messaging={messaging} />
}

function SignedInIm({ ctl, wide, split, messaging }: Props & { messaging: Messaging }) {
  const tr = useTr()
  const [im] = useState<Im>(() => ({ ctl, messaging, places: new Places(messaging) }))
  const { places } = im
  const view = useStore(places)
  const { layers, showsChat, coversTabs } = screenOf(view, wide)
  const top = layers.at(-1)
  const isInSight = useContext(PaneActiveContext)
  useOverlayOpen(coversTabs)
  useSubscreenOpen(isInSight && top !== undefined)
  useBackHandler(places.handleImBack)
  useEffect(() => systemClock.after(listFirstMs, () => void chatPage.prepare()), [])
  useEffect(() => new OpenRequests(places, messaging).start(), [places, messaging])
  useEffect(() => {
    messaging.openChat.attend({ isVisible: isInSight && (showsChat || !top) })
  }, [messaging, isInSight, showsChat, top])
  const { visit } = view
  useEffect(() => {
    if (visit) void cancelNotification(approvalTag(visit.conv))
  }, [visit])
  return (
    <ImContext value={im}>
      <ListColumns
        wide={wide}
        split={split}
        open={top !== undefined}
        motion={top ? 'push' : 'pop'}
        selection={top?.key}
        depth={layers.length}
        list={<ImHome wide={wide} />}
      >
        {layers.map((layer) => (
          <KeepAlivePane key={layer.key} active={layer === top} motion={wide ? 'none' : 'push'}>
            <OpenLayer layer={layer} wide={wide} />
          </KeepAlivePane>
        ))}
        {wide && !top && (
          <SplitEmptyPane
            scene="message"
            title={tr('选择一个会话开始聊天')}
            hint={tr('左侧点开会话,内容在这里显示')}
          />
        )}
      </ListColumns>
    </ImContext>
  )
}

function OpenLayer({ layer, wide }: { layer: Layer; wide: boolean }) {
  const { places } = useIm()
  if (!layer.page) return <OpenChat visit={layer.visit} wide={wide} />
  const { page } = layer
  const Page = pageOf(page.kind)
  return Page && <Page page={page} wide={wide} onClose={() => places.closePage(page)} />
}

function OpenChat({ visit, wide }: { visit: ChatVisit; wide: boolean }) {
  const isThere = useStore(chatPage, ({ value }) => value !== undefined)
  return (
    <>
      {!isThere && <ComingHeader visit={visit} wide={wide} />}
      <Fetched screen={chatPage} waiting={<ConversationSkeleton transcript />} visit={visit} wide={wide} />
    </>
  )
}

/** The way back from a chat whose page isn't there yet. */
function ComingHeader({ visit, wide }: { visit: ChatVisit; wide: boolean }) {
  const { messaging, places } = useIm()
  const title = useChatTitle(visit.conv, messaging.chats.find(visit.conv))
  return <PageHeader title={title} closes={wide} onBack={places.closeChat} />
}
