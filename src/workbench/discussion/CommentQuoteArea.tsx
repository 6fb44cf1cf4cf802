import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import type { ResultComment } from '../records/comment.ts'
import type { ReplyTarget } from './replyTarget.ts'

/** What to do with a passage of a text, by the element that the text stands in. */
const quoteHandlerRegistry = new WeakMap<Element, (text: string) => void>()

/** For the toolbar over a selection. */
export const quoteFromBody = (body: Element, text: string) => quoteHandlerRegistry.get(body)?.(text)

interface Props {
  comment: ResultComment
  /** Nothing while nobody can answer. */
  onQuote: ((target: ReplyTarget) => void) | undefined
  children: ReactNode
}

/** A comment's text, of which a passage can be quoted. */
export function CommentQuoteArea({ comment, onQuote, children }: Props) {
  const body = useRef<HTMLDivElement>(null)
  const quote = useEffectEvent((quotedText: string) => onQuote?.({ ...comment, quotedText }))
  const canQuote = onQuote !== undefined
  useEffect(() => {
    const element = body.current
    if (!canQuote || !element) return
    quoteHandlerRegistry.set(element, (text) => quote(text))
    return () => void quoteHandlerRegistry.delete(element)
  }, [canQuote])
  return (
    <div ref={body} data-quote-body={canQuote ? 'comment' : undefined}>
      {children}
    </div>
  )
}
