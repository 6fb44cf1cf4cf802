import { memo } from 'react'
import type { Quote } from '#shared/transcript/quotes.ts'
import type { ImagePart, SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { AssistantParts } from './message/AssistantParts.tsx'
import styles from './message/message.module.css'
import { UserTurn } from './message/UserTurn.tsx'

/** A piece of the conversation that goes to somebody else. */
export interface ForwardedPiece {
  text: string
  role: 'user' | 'assistant'
  images?: Pick<ImagePart, 'mediaType' | 'dataBase64' | 'source'>[]
}

export interface TranscriptMessageProps {
  message: SessionMessage
  /** Its place in the whole transcript, by which the navigator finds it. */
  mi?: number
  /** "ops" draws only the ordinary tool calls, "inline" everything else. */
  part?: 'ops' | 'inline'
  /** A run is in progress. */
  running?: boolean
  canEdit?: boolean
  onEditResend?: (messageId: string, text: string) => void
  onQuote?: (quote: Quote) => void
  onForward?: (piece: ForwardedPiece) => void
  /** Goes on after the computer gave up on empty replies. */
  onContinueAfterUpstreamError?: () => Promise<unknown> | undefined
}

/** One stored message. It is drawn again only when one of its inputs is another one, so pass stable actions. */
export const TranscriptMessage = memo(function TranscriptMessage({ mi, ...props }: TranscriptMessageProps) {
  const isOwn = props.message.role === 'user'
  return (
    <article className={`${mi === undefined ? '' : 'msg-mi '}${styles.message}`} data-mi={mi}>
      {isOwn ? <UserTurn {...props} /> : <AssistantParts {...props} />}
    </article>
  )
})
