import { type ReactNode, useContext } from 'react'
import { ReferenceLinks } from '#markdown/ReferenceLinks.tsx'
import { RelayAddressContext } from '#markdown/RelayAddressContext.ts'
import { useInParts } from '#markdown/useInParts.ts'
import { type LocationSegment, parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { ChatCtlContext } from '../contexts.ts'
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
  const { text, selectable = false, header, footer, showLinkCards, upstreamRetry } = props
  const relay = useContext(ChatCtlContext)?.httpAuth()?.base ?? ''
  const shown = useInParts(text)
  const streaming = props.streaming || shown.length < text.length
  const segments = segmentsOf(shown).filter((segment) => segment.type !== 'text' || !isBlank(segment.text))
  if (!segments.length) return null
  return (
    <RelayAddressContext value={relay}>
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
              {showLinkCards && !streaming && <ReferenceLinks text={segment.text} />}
            </div>
          )
        })}
        {footer}
      </div>
    </RelayAddressContext>
  )
}
