import { type ReactNode, useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { PlaceCard } from '#location/maps/PlaceCard.tsx'
import { partEnd } from '#markdown/parsing/textParts.ts'
import { ReferenceLinks } from '#markdown/ReferenceLinks.tsx'
import { RelayAddressContext } from '#markdown/RelayAddressContext.ts'
import { useInParts } from '#markdown/useInParts.ts'
import { type LocationSegment, parseLocationSegments } from '#shared/text/locationBlocks.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { Button } from '#ui/kit/Button.tsx'
import { ChatCtlContext } from '../contexts.ts'
import styles from './message.module.css'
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

/** Longer replies would fill the phone's memory; the rest is drawn when somebody wants it. */
const portion = 400_000

/** One text of the assistant. It stands on the page; only what people say is in a bubble. */
export function AssistantReplyBubble(props: Props) {
  const { text, selectable = false, header, footer, showLinkCards, upstreamRetry } = props
  const tr = useTr()
  const relay = useContext(ChatCtlContext)?.httpAuth()?.base ?? ''
  const [portions, setPortions] = useState(1)
  const wanted = text.slice(0, partEnd(text, 0, portions * portion))
  const shown = useInParts(wanted)
  const streaming = props.streaming || shown.length < text.length
  const segments = segmentsOf(shown).filter((segment) => segment.type !== 'text' || !isBlank(segment.text))
  if (!segments.length) return null
  return (
    <RelayAddressContext value={relay}>
      <div className={styles.reply}>
        {header}
        {segments.map((segment, index) => {
          const key = index
          if (segment.type === 'location') return <PlaceCard key={key} place={segment.location} />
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
        {shown === wanted && wanted.length < text.length && (
          <Button size="small" onClick={() => setPortions(portions + 1)}>
            {tr('展开全文')}
          </Button>
        )}
        {footer}
      </div>
    </RelayAddressContext>
  )
}
