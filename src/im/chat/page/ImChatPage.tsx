/*
 * Puts an open chat together: the outer component provides the visit and its conversation id, the
 * inner one draws header, thread, notices and composer from them. While messages are being
 * selected, the header, the strips and the content of the dock give way to those of the selection.
 * The gate is worked out once and handed to both strips and dock, so the two agree.
 */
import { useWritingByKeys } from '#composer/useWritingByKeys.ts'
import { useStore } from '#ui/useStore.ts'
import { useAutoRead } from '../aloud/useAutoRead.ts'
import { ChatContext, ConvContext, useVisit } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { ChatDock } from '../composer/ChatDock.tsx'
import { chatBackgroundStyle } from '../info/chatBackground.ts'
import { useChatBackground } from '../info/useChatBackground.ts'
import { searchIn } from '../layers/ChatLayers.ts'
import { ChatLayersHost } from '../layers/ChatLayersHost.tsx'
import { ChatPages } from '../layers/ChatPages.tsx'
import { SelectedText } from '../message/SelectedWords.tsx'
import { UnreadPills } from '../recap/UnreadPills.tsx'
import { SearchPanel } from '../search/SearchPanel.tsx'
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
  onBack: () => void
}

/** One open conversation. It is mounted anew for each visit, so nothing of another chat is left over. */
export function ImChatPage({ visit, ...place }: Props) {
  // Read through the store, because the id can change while the page stays mounted: new:emma
  // becomes d:demo+emma with the first message.
  const conv = useStore(visit, (view) => view.conv)
  return (
    <ChatContext value={visit}>
      <ConvContext value={conv}>
        <ChatPages>
          <OpenChat {...place} />
        </ChatPages>
        <ChatLayersHost />
      </ConvContext>
    </ChatContext>
  )
}

/**
 * A component of its own, since useVisit can't read a context that the same component provides.
 */
function OpenChat({ wide, onBack }: Omit<Props, 'visit'>) {
  useAutoRead()
  const [background] = useChatBackground()
  const gate = useGate()
  const { field, layers, selection } = useVisit()
  useWritingByKeys(field)
  const isSelecting = useStore(selection, ({ seqs }) => seqs !== undefined)
  // Its field takes the focus, and with it the keyboard, within the tap that opens it.
  const search = useStore(layers, searchIn)
  // Selecting outranks the gate in the dock. The panel is keyed by the number of the search, so
  // another search starts without the state of the last.
  return (
    <div
      className={`im-thread-page ${styles.page}`}
      data-background={background?.kind}
      style={chatBackgroundStyle(background)}
    >
      {isSelecting ? <SelectionHeader /> : <ChatHeader closes={wide} onBack={onBack} />}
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
      {search && <SearchPanel key={search.number} onClose={search.close} />}
    </div>
  )
}
