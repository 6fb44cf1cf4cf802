import type { ReactNode } from 'react'
import { ReferenceLinks } from '#markdown/ReferenceLinks.tsx'
import { type LocationSegment, parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import styles from './message.module.css'
import { PlaceLine } from './PlaceLine.tsx'
import { ReplyBody } from './ReplyBody.tsx'
import { type UpstreamRetry, UpstreamRetryCard } from './UpstreamRetryCard.tsx'

interface Props {
  text: string
  streaming?: boolean
  /** Text that is selected here can be quoted. */
  selectable?: boolean
  header?: ReactNode
  footer?: ReactNode
  showLinkCards?: boolean
  upstreamRetry?: UpstreamRetry
}

/** Looks for places only where there are some: a reply that grows comes by many times a second. */
const segmentsOf = (text: string): LocationSegment[] =>
  text.includes('tovra-location') ? parseLocationSegments(text) : [{ type: 'text', text }]

/** One text of the assistant. It stands on the page; only what people say is in a bubble. */
export function AssistantReplyBubble(props: Props) {
  const { text, streaming = false, selectable = false, header, footer, showLinkCards, upstreamRetry } = props
  const segments = segmentsOf(text).filter((segment) => segment.type !== 'text' || !isBlank(segment.text))
  if (!segments.length) return null
  return (
    <div className={styles.reply}>
      {header}
      {segments.map((segment, index) => {
        const key = index
        if (segment.type === 'location') return <PlaceLine key={key} location={segment.location} />
        const body = (
          <div className={styles.body} data-quote-body={selectable ? 'assistant' : undefined}>
            <ReplyBody text={segment.text} streaming={streaming && index === segments.length - 1} />
          </div>
        )
        return (
          <div key={key} className={styles.body}>
            {upstreamRetry ? <UpstreamRetryCard {...upstreamRetry}>{body}</UpstreamRetryCard> : body}
            {showLinkCards && <ReferenceLinks text={segment.text} />}
          </div>
        )
      })}
      {footer}
    </div>
  )
}
