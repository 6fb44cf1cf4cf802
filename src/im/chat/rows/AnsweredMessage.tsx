import { useEffect } from 'react'
import type { ImMessage } from '#shared/im/messages.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import { useStore } from '#ui/useStore.ts'
import { useThread, useVisit } from '../ChatContext.ts'
import { quoteAsSaid } from '../message/messageWords.ts'
import { MessageBody } from './bodies/MessageBody.tsx'
import styles from './ImMessageRow.module.css'
import { QuoteOf } from './QuoteOf.tsx'
import { useIsWithdrawn } from './useIsWithdrawn.ts'

/** The message at a place; nothing until it can be had, and where the relay shows the user none. */
function useMessageAt(seq: number): ImMessage | undefined {
  const thread = useThread()
  const known = useStore(thread, () => thread.find(seq))
  const found = useStore(thread.answered, ({ found }) => found.get(seq))
  const isMissing = known === undefined
  useEffect(() => {
    if (isMissing) void thread.answered.look(seq)
  }, [thread, seq, isMissing])
  return known ?? found ?? undefined
}

/**
 * What a message answers. The quote is only its writer's claim: what nobody has said is the writer's own text. Where the
 * phone can't know, as with a message that the user has deleted, it stands as it is.
 */
export function AnsweredMessage({ message, quote }: { message: ImMessage; quote: ImQuote }) {
  const visit = useVisit()
  const said = useMessageAt(quote.seq)
  const isWithdrawn = useIsWithdrawn(quote.seq) || said?.type === 'revoked'
  const isEarlier = !message.seq || quote.seq < message.seq
  const shown = isEarlier && (said ? quoteAsSaid(quote, said) : quote)
  if (!shown) return <MessageBody message={{ ...message, type: 'text', body: quote.excerpt }} />
  return (
    <button type="button" className={styles.quote} onClick={() => void visit.jumpToMessage(quote.seq)}>
      <QuoteOf quote={shown} isWithdrawn={isWithdrawn} />
    </button>
  )
}
