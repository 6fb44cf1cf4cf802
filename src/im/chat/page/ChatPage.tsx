import { ChatContext } from '../ChatContext.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { ChatDock } from '../composer/ChatDock.tsx'
import { ChatLayersHost } from '../layers/ChatLayersHost.tsx'
import { ChatThread } from '../thread/ChatThread.tsx'
import { ChatHeader } from './ChatHeader.tsx'
import styles from './ChatPage.module.css'

interface Props {
  visit: ChatVisit
  /** It stands beside the list. */
  wide: boolean
}

/** One open conversation. It is mounted anew for each visit, so nothing of another chat is left over. */
export function ChatPage({ visit, wide }: Props) {
  return (
    <ChatContext value={visit}>
      <div className={`im-thread-page ${styles.page}`}>
        <ChatHeader closes={wide} />
        <ChatThread />
        <ChatDock />
        <ChatLayersHost />
      </div>
    </ChatContext>
  )
}
