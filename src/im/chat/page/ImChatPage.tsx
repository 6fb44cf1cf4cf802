import { useStore } from '#ui/useStore.ts'
import { useAutoRead } from '../aloud/useAutoRead.ts'
import { ChatContext, ConvContext, useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { ChatDock } from '../composer/ChatDock.tsx'
import { chatBackgroundStyle } from '../info/chatBackground.ts'
import { useChatBackground } from '../info/useChatBackground.ts'
import { ChatLayersHost } from '../layers/ChatLayersHost.tsx'
import { SelectedText } from '../message/SelectedWords.tsx'
import { UnreadPills } from '../recap/UnreadPills.tsx'
import { SelectingInThread } from '../selection/SelectingInThread.tsx'
import { SelectionActionBar, SelectionHeader } from '../selection/SelectionBars.tsx'
import { ChatThread } from '../thread/ChatThread.tsx'
import { ChatHeader } from './ChatHeader.tsx'
import { ChatNotices } from './ChatNotices.tsx'
import { ChatStrips } from './ChatStrips.tsx'
import styles from './ImChatPage.module.css'
import { OthersBotNotice } from './OthersBotNotice.tsx'
import { useGate } from './useGate.ts'

interface Props {
  visit: ChatVisit
  /** It stands beside the list. */
  wide: boolean
}

/** One open conversation. It is mounted anew for each visit, so nothing of another chat is left over. */
export function ImChatPage({ visit, wide }: Props) {
  const conv = useStore(visit, (view) => view.conv)
  return (
    <ChatContext value={visit}>
      <ConvContext value={conv}>
        <OpenChat wide={wide} />
      </ConvContext>
    </ChatContext>
  )
}

function OpenChat({ wide }: { wide: boolean }) {
  useAutoRead()
  const [background] = useChatBackground()
  const gate = useGate()
  const isSelecting = useStore(useVisit().selection, ({ seqs }) => seqs !== undefined)
  return (
    <div
      className={`im-thread-page ${styles.page}`}
      data-background={background?.kind}
      style={chatBackgroundStyle(background)}
    >
      {isSelecting ? <SelectionHeader /> : <ChatHeader closes={wide} />}
      <ChatThread />
      <div className={styles.notices}>
        <ChatNotices />
        <UnreadPills />
      </div>
      {isSelecting && <SelectingInThread />}
      <ChatDock above={!isSelecting && <ChatStrips gate={gate} />}>
        {isSelecting ? <SelectionActionBar /> : gate === 'othersBot' && <OthersBotNotice />}
      </ChatDock>
      <SelectedText />
      <ChatLayersHost />
    </div>
  )
}
