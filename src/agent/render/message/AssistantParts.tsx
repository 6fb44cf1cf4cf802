/*
 * Draws a message of the assistant or a tool by mapping its content parts to components. Two kinds
 * of single-text message leave early as a divider or a call record; otherwise each part becomes a
 * reply text, a deck of pictures, a reasoning block, a tool card or a voice attachment. The same
 * message can be drawn in two halves, ordinary tool work in one and everything else in the other.
 * The last visible text or picture is found first, because actions on the whole message belong
 * there. Callbacks for keeping and reporting come from ReplyActionsContext.
 */
import { useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { parseTaskReport, taskReportText } from '#shared/tasks/taskReports.ts'
import { callMarkerKind } from '#shared/transcript/callMarkers.ts'
import {
  emptyOutputFinalText,
  emptyOutputKind,
  isEmptyOutputRetry,
  stripWarningSign,
} from '#shared/transcript/emptyOutput.ts'
import { isInlineCardTool } from '#shared/transcript/layout.ts'
import { parseQuotedText } from '#shared/transcript/quotes.ts'
import { mergeEmptyReasoning, toolOutputText } from '#shared/transcript/reasoning.ts'
import {
  type ImagePart,
  imagesOf,
  type SessionMessage,
  type SessionMessagePart,
  type ToolResultPart,
} from '#shared/transcript/sessionMessages.ts'
import { widgetsByTitle } from '#shared/transcript/widgets.ts'
import { AiReportContext, ReplyActionsContext } from '../contexts.ts'
import { lazyCard } from '../lazyCard.tsx'
import { MessageImageDeck } from '../media/MessageImageDeck.tsx'
import { messageSpeedLabel } from '../messageSpeed.ts'
import { leanBlockRef } from '../reasoning/leanBlocks.ts'
import { ReasoningBlock } from '../reasoning/ReasoningBlock.tsx'
import type { TranscriptMessageProps } from '../TranscriptMessage.tsx'
import { LeanToolResult } from '../tools/LeanToolResult.tsx'
import { ToolCallCard } from '../tools/ToolCallCard.tsx'
import { AssistantReplyBubble } from './AssistantReplyBubble.tsx'
import { MessageMeta } from './MessageMeta.tsx'
import styles from './message.module.css'
import { DividerLine } from './Notes.tsx'
import { VoiceAttachment } from './own/VoiceAttachment.tsx'
import { PhoneTaskResultLine } from './PhoneTaskResultLine.tsx'
import { QuoteBar } from './QuoteBar.tsx'
import { quoteOf } from './quoteLine.ts'
import { isSeenImage, isSeenText } from './replyContent.ts'

/**
 * The import sits inside the callback, so the card's code isn't loaded together with this module.
 */
const CallRecordCard = lazyCard(async () => (await import('./calls/CallRecordCard.tsx')).CallRecordCard)

/**
 * Tools with an inline card don't count as ordinary, and neither do texts, pictures or thoughts;
 * all of these go to the half that isn't 'ops'.
 */
const isOrdinaryTool = (part: SessionMessagePart) =>
  (part.type === 'tool_use' && !isInlineCardTool(part.name)) ||
  (part.type === 'tool_result' && !isInlineCardTool(part.toolName))

/** A message of the assistant or of one of its tools, part by part. */
export function AssistantParts(props: TranscriptMessageProps) {
  const tr = useTr()
  const { message, part: half } = props
  const { report: reportMedia } = useContext(ReplyActionsContext)
  const parts = mergeEmptyReasoning(message.content)
  const [first] = parts
  // Applies only when the text stands alone. With a second part beside it, the same text is drawn
  // as a normal reply.
  if (parts.length === 1 && first?.type === 'text' && first.text.startsWith('♻️')) {
    return <DividerLine>{first.text}</DividerLine>
  }
  if (parts.length === 1 && first?.type === 'text' && callMarkerKind(first.text) === 'record') {
    return <CallRecordCard text={first.text} messageId={message.id} />
  }

  // The 'ops' half leaves the report out, or a message drawn in two halves would show its result
  // line twice.
  const report = half === 'ops' ? undefined : parseTaskReport(message.phoneTaskResult)
  // What an unreported task result would say as text. A text part with the same words is skipped
  // below, since the result line already tells it.
  const echo = report?.unreported ? taskReportText(report, tr).trim() : undefined
  // Seen text at 0, a seen picture at 1 and a tool call at 2 give 1. With nothing to see it is -1,
  // which no index equals, so no part gets the closing actions.
  const last = parts.findLastIndex((part) => isSeenText(part) || isSeenImage(part))
  const drawn = parts.map((part, index) => {
    // Without a half everything is drawn. Skipped parts still use up their index, so the
    // comparisons with last and with the end of the list hold in either half.
    if (half && isOrdinaryTool(part) !== (half === 'ops')) return null
    const key = nameOf(part, parts)
    // Only the final part of a live message can still grow; the ones before it are drawn as
    // complete.
    const growing = message.live?.growing === true && index === parts.length - 1
    if (part.type === 'text') {
      if (!isSeenText(part) || part.text.trim() === echo) return null
      return <Reply key={key} {...props} text={part.text} growing={growing} isLast={index === last} />
    }
    if (part.type === 'image') {
      // The whole row is drawn at its first picture. The later ones get an empty list here and
      // draw nothing.
      const images = imagesFrom(parts, index)
      if (!images.length) return null
      return (
        <div key={key} className={styles.reply}>
          <MessageImageDeck images={images} />
          {images.at(-1) === parts[last] && !message.live && <ReplyMeta message={message} text="" isLast />}
        </div>
      )
    }
    return <Part key={key} message={message} part={part} index={index} growing={growing} />
  })
  // Cards further down report just their own item; the message is added here. Without a report
  // action the context value stays undefined.
  return (
    <AiReportContext value={reportMedia && ((item) => reportMedia(message, item))}>
      {report && <PhoneTaskResultLine result={report} />}
      {drawn}
    </AiReportContext>
  )
}

/** The first text stays the first text when the stored message has a thought before it. */
const nameOf = (part: SessionMessagePart, parts: readonly SessionMessagePart[]) =>
  `${part.type} ${parts.filter(({ type }) => type === part.type).indexOf(part)}`

/** Pictures in a row lie together where the first of them stands; hidden ones don't part them. */
function imagesFrom(parts: readonly SessionMessagePart[], start: number): ImagePart[] {
  // Looks back past hidden pictures. For picture, hidden picture, picture, text, the first one
  // collects both visible pictures, and the third part finds the first before it and returns
  // nothing.
  const before = parts.slice(0, start).findLast((part) => part.type !== 'image' || !part.hidden)
  if (!isSeenImage(parts[start]) || isSeenImage(before)) return []
  // A result of -1 means that the row runs to the end of the message, so the slice is left open.
  const end = parts.findIndex((part, index) => index > start && part.type !== 'image')
  return parts.slice(start, end < 0 ? undefined : end).filter(isSeenImage)
}

interface ReplyProps extends TranscriptMessageProps {
  text: string
  growing: boolean
  isLast: boolean
}

/**
 * Separates a leading quote from the body and draws the body in a bubble. While the message is
 * live there is no footer, no link cards and no selecting for a quote.
 */
function Reply({ message, text, growing, isLast, running = false, ...actions }: ReplyProps) {
  const tr = useTr()
  const { onQuote, onContinueAfterUpstreamError } = actions
  const { quote, body } = parseQuotedText(text)
  const isPaused = isEmptyOutputRetry(message) && isLast
  const kind = emptyOutputKind(message)
  // A paused reply shows the translated final text when its kind is known, and otherwise its own
  // words without the warning sign. Any other reply shows its body unchanged.
  const shown = !isPaused ? body : kind ? tr(emptyOutputFinalText(kind)) : stripWarningSign(body)
  const isFinished = !message.live
  return (
    <AssistantReplyBubble
      text={shown}
      streaming={growing}
      selectable={isFinished && onQuote !== undefined}
      showLinkCards={isFinished}
      header={<QuoteBar quote={quote} />}
      upstreamRetry={isPaused ? { running, onRetry: onContinueAfterUpstreamError } : undefined}
      footer={isFinished && <ReplyMeta message={message} text={body} isLast={isLast} onQuote={onQuote} />}
    />
  )
}

interface MetaProps {
  message: SessionMessage
  text: string
  /** Nothing of the reply is seen below it. */
  isLast: boolean
  onQuote?: TranscriptMessageProps['onQuote']
}

function ReplyMeta({ message, text: written, isLast, onQuote }: MetaProps) {
  const { keepPicture, report } = useContext(ReplyActionsContext)
  // Quoting and forwarding get this same text, in which widgets are replaced by way of
  // widgetsByTitle.
  const text = widgetsByTitle(written)
  // Speed and saving as a picture concern the whole message, so only the last piece offers them.
  // Forwarding leaves out hidden pictures.
  return (
    <MessageMeta
      createdAt={message.createdAt}
      text={text}
      speed={isLast ? messageSpeedLabel(message) : undefined}
      aiGenerated
      onQuote={onQuote && (() => onQuote(quoteOf('assistant', text)))}
      onSaveImage={isLast && keepPicture ? () => keepPicture(message) : undefined}
      forwarded={{ text, images: imagesOf(message).filter(({ hidden }) => !hidden) }}
      onReport={report && (() => report(message))}
    />
  )
}

interface PartProps {
  message: SessionMessage
  part: SessionMessagePart
  index: number
}

/**
 * Text and pictures are handled by AssistantParts before it comes here; a part of any other
 * unlisted type draws nothing.
 */
function Part({ message, part, index, growing }: PartProps & { growing: boolean }) {
  switch (part.type) {
    case 'reasoning':
      return <ReasoningBlock text={part.text} active={growing} lean={leanBlockRef(message, part, index)} />
    case 'tool_use':
      return <ToolCallCard name={part.name} input={part.input} />
    case 'tool_result':
      return <Result message={message} part={part} index={index} />
    case 'audio':
      return <VoiceAttachment audio={part} />
    default:
      return null
  }
}

function Result({ message, part, index }: PartProps & { part: ToolResultPart }) {
  // With a lean reference the result goes to LeanToolResult, which gets the reference besides the
  // fields of the ordinary card.
  const lean = leanBlockRef(message, part, index)
  const card = {
    name: part.toolName ?? 'tool',
    output: toolOutputText(part),
    isError: part.isError,
    images: part.images,
    details: part.details,
    result: true,
  }
  return lean ? <LeanToolResult {...card} lean={lean} /> : <ToolCallCard {...card} />
}
