/*
 * Builds the chats tab: the list of chats with a stack of pages beside or over it. `MobileIM`
 * finds the messaging for the controller, and `SignedInIm` makes the shared `Im` object, hands it
 * down through the context and draws the pages held in `places`. Effects tie that state to whether
 * the tab is in sight: requests for chats are followed, and the open chat counts as visible, only
 * while it is.
 */
import { useContext, useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { cancelNotification } from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { approvalTag } from '#shared/im/noticeTags.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import { useStore } from '#ui/useStore.ts'
import { type Messaging, messagingFor } from './data/Messaging.ts'
import { ImHome } from './home/ImHome.tsx'
import { type Im, ImContext } from './Im.ts'
import { chatPage } from './places/ChatPlace.tsx'
import { OpenRequests } from './places/OpenRequests.ts'
import { chatIn, Places } from './places/Places.ts'
import { pageOf } from './places/pages.ts'

/**
 * Gives the list time to draw before the chat page is prepared.
 */
const listFirstMs = 500

interface Props {
  ctl: MultiNodeController
  wide: boolean
}

/** The chats tab. Whoever signs in next gets another one. */
export function MobileIM(props: Props) {
  const messaging = useController(props.ctl, messagingFor)
  // The key makes React discard the whole subtree when `me` changes, including the `Places` and
  // `OpenRequests` kept in state below.
  return <SignedInIm key={messaging.signIn.me} {...props} messaging={messaging} />
}

function SignedInIm({ ctl, wide, messaging }: Props & { messaging: Messaging }) {
  const tr = useTr()
  // The initializer runs once for each mount. A new object at each render would redraw every
  // component that reads the context.
  const [im] = useState<Im>(() => ({ ctl, messaging, places: new Places(messaging) }))
  const { places } = im
  // Undefined while no page is open, which means that the list itself is on top.
  const top = useStore(places.pages, ({ open }) => open.at(-1)?.kind)
  const visit = useStore(places.pages, chatIn)
  const isInSight = useContext(PaneActiveContext)
  // The effect returns what `after` gives back, so leaving before the time is up cancels the
  // preparation.
  useEffect(() => systemClock.after(listFirstMs, () => void chatPage.prepare()), [])
  const [requests] = useState(() => new OpenRequests(places, messaging))
  // Whoever is asked for a chat may have to leave something else first, and may stay there.
  useEffect(() => (isInSight ? requests.start() : undefined), [requests, isInSight])
  // `places.leave` is returned, not called: it runs as the cleanup, when the tab goes out of sight
  // or is removed.
  useEffect(() => (isInSight ? places.leave : undefined), [places, isInSight])
  useEffect(() => {
    // A page of another kind on top of a chat makes it count as not visible. The bare list
    // doesn't.
    messaging.openChat.attend({ isVisible: isInSight && (top === undefined || top === 'chat') })
  }, [messaging, isInSight, top])
  useEffect(() => {
    // Opening a chat takes away its approval notification, as the request can now be seen in the
    // chat.
    if (visit) void cancelNotification(approvalTag(visit.conv))
  }, [visit])
  return (
    <ImContext value={im}>
      <PageStack
        list={<ImHome wide={wide} />}
        pages={places.pages}
        beside="list"
        empty={
          <SplitEmptyPane
            scene="message"
            title={tr('选择一个会话开始聊天')}
            hint={tr('左侧点开会话,内容在这里显示')}
          />
        }
        render={(page, back) => {
          const Page = pageOf(page.kind)
          // `onClose` names this very page, while `onBack` is the step back that the stack
          // provides.
          return <Page page={page} wide={wide} onBack={back} onClose={() => places.closePage(page)} />
        }}
      />
    </ImContext>
  )
}
