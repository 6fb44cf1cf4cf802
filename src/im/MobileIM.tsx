import { useContext, useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { PaneActiveContext, useBackHandler, useOverlayOpen } from '#ui/layers/back.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import { SplitEmptyPane } from '#ui/panes/SplitEmptyPane.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { useStore } from '#ui/useStore.ts'
import { ChatPage } from './chat/page/ChatPage.tsx'
import { type Messaging, messagingFor } from './data/Messaging.ts'
import { ImHome } from './home/ImHome.tsx'
import { type Im, ImContext } from './Im.ts'
import { Places } from './places/Places.ts'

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
  const { visit } = useStore(im.places)
  const isVisible = useContext(PaneActiveContext)
  useOverlayOpen(!wide && visit !== undefined)
  useEffect(() => {
    messaging.openChat.attend({ isVisible, showsList: wide || !visit })
  }, [messaging, isVisible, wide, visit])
  useBackHandler(() => {
    if (!visit) return false
    im.places.closeChat()
    return true
  })
  return (
    <ImContext value={im}>
      <ListColumns
        wide={wide}
        split={split}
        open={visit !== undefined}
        motion={visit ? 'push' : 'pop'}
        selection={visit}
        depth={visit ? 1 : 0}
        list={<ImHome />}
      >
        {visit ? (
          <KeepAlivePane key={visit.key} active motion={wide ? 'none' : 'push'}>
            <ChatPage visit={visit} wide={wide} />
          </KeepAlivePane>
        ) : (
          wide && (
            <SplitEmptyPane
              scene="message"
              title={tr('选择一个会话开始聊天')}
              hint={tr('左侧点开会话,内容在这里显示')}
            />
          )
        )}
      </ListColumns>
    </ImContext>
  )
}
