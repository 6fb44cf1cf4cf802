import type { ReactNode } from 'react'
import { keepFieldFocus } from '#composer/keepFieldFocus.ts'
import { parseQuotedText } from '#shared/transcript/quotes.ts'
import { Icon } from '#ui/Icon.tsx'
import styles from './WaitingMessages.module.css'
import { typedText } from './waiting.ts'

interface Props {
  text: string
  imageCount: number
  /** It hasn't left yet. */
  queued?: boolean
  /** The line below: what has become of the message, and what can be done with it. */
  children: ReactNode
}

/** A message of the user that isn't part of the conversation yet. */
export function WaitingBubble({ text, imageCount, queued, children }: Props) {
  const { quote } = parseQuotedText(text)
  const typed = typedText(text)
  return (
    <div className={styles.message}>
      <div className={styles.bubble} data-queued={queued || undefined}>
        {quote && <p className={styles.quote}>{quote.text}</p>}
        {typed}
        {imageCount > 0 && (
          <span className={styles.images}>
            <Icon name="image" size={16} /> ×{imageCount}
          </span>
        )}
      </div>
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
    type="button"
    title={title}
    className={styles.action}
    onMouseDown={keepFieldFocus}
    onClick={onPress}
  >
    {children}
  </button>
)
