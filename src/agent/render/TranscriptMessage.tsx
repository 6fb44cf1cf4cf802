import { memo, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { AssistantNameContext } from './contexts.ts'
import { MessageRow } from './MessageRow.tsx'
import { AssistantParts } from './message/AssistantParts.tsx'
import { isWritten, UserTurn } from './message/own/UserTurn.tsx'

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
  /** Goes on after the computer gave up on empty replies. */
  onContinueAfterUpstreamError?: () => Promise<unknown> | undefined
}

/** One stored message. It is drawn again only when one of its inputs is another one, so pass stable actions. */
export const TranscriptMessage = memo(function TranscriptMessage({ mi, ...props }: TranscriptMessageProps) {
  const tr = useTr()
  const assistant = useContext(AssistantNameContext)
  const { message } = props
  const isOwn = message.role === 'user'
  const author = isOwn ? (isWritten(message) ? tr('我') : undefined) : assistant
  return (
    <MessageRow record={message} author={author} mi={mi}>
      {isOwn ? <UserTurn {...props} /> : <AssistantParts {...props} />}
    </MessageRow>
  )
})
