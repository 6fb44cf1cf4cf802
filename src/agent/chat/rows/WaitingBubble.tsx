import type { ReactNode } from 'react'
import { machineCard } from '#agent/render/message/cardOfTurn.ts'
import { MachineCard } from '#agent/render/message/MachineCard.tsx'
import { UserMessageBubbles } from '#agent/render/message/own/UserMessageBubbles.tsx'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import type { AudioPart, ImagePart } from '#shared/transcript/sessionMessages.ts'
import { keepFree } from '#ui/keptFree.ts'
import styles from './WaitingMessages.module.css'

interface Props {
  id: string
  text: string
  images?: readonly ImagePart[]
  imageCount?: number
  audio?: AudioPart
  /** It hasn't left yet. */
  queued?: boolean
  /** The line below: what has become of the message, and what can be done with it. */
  children: ReactNode
}

/** A message that isn't part of the conversation yet, as it will look there. */
export function WaitingBubble({ queued, children, ...message }: Props) {
  const card = machineCard(message.text, message.id)
  return (
    <div className={styles.message} data-queued={queued || undefined}>
      {card ? <MachineCard card={card} /> : <UserMessageBubbles {...message} />}
      <div className={styles.state}>{children}</div>
    </div>
  )
}

interface ActionProps {
  title?: string
  onPress: () => void
  children: ReactNode
}

export const WaitingAction = ({ title, onPress, children }: ActionProps) => (
  <button
    ref={keepFree}
    type="button"
    title={title}
    className={styles.action}
    data-once
    onMouseDown={preventButtonFocusSteal}
    onClick={onPress}
  >
    {children}
  </button>
)
