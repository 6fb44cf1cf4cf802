import type { ReactNode } from 'react'
import styles from './ConversationFrame.module.css'

/** The page of a conversation: its header and its `Dock` lie over the ends of the `ChatThread`. */
export const ConversationFrame = ({ children }: { children: ReactNode }) => (
  <div className={`agent-chat ${styles.screen}`}>{children}</div>
)
