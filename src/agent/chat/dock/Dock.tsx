import type { ReactNode, Ref } from 'react'
import styles from './Dock.module.css'

interface Props {
  ref?: Ref<HTMLDivElement>
  children: ReactNode
}

/** What floats at the bottom of a conversation: a `DockCard`, and a footer under it. */
export const Dock = ({ ref, children }: Props) => (
  <div ref={ref} className={`agent-chat-dock ${styles.dock}`}>
    {children}
  </div>
)

/** With something else beside the composer it is one card for all; alone the composer has its own. */
export const DockCard = ({ joined, children }: { joined: boolean; children: ReactNode }) => (
  <div className={styles.card} data-joined={joined || undefined}>
    {children}
  </div>
)
