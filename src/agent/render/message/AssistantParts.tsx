import { useTr } from '#i18n/locale.ts'
import { parseTaskReport, taskReportText } from '#shared/tasks/taskReports.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import {
  emptyOutputFinalText,
  emptyOutputKind,
  isEmptyOutputRetry,
  stripWarningSign,
} from '#shared/transcript/emptyOutput.ts'
import { isInlineCardTool } from '#shared/transcript/layout.ts'
import { isSuppressedTextPart } from '#shared/transcript/machineText.ts'
import { parseQuotedText } from '#shared/transcript/quotes.ts'
import { mergeEmptyReasoning, toolOutputText } from '#shared/transcript/reasoning.ts'
import type {
  SessionMessage,
  SessionMessagePart,
  ToolResultPart,
} from '#shared/transcript/sessionMessages.ts'
import { ChatImage } from '../ChatImage.tsx'
import { messageSpeedLabel } from '../messageSpeed.ts'
import { leanBlockRef } from '../reasoning/leanBlocks.ts'
import { ReasoningBlock } from '../reasoning/ReasoningBlock.tsx'
import type { TranscriptMessageProps } from '../TranscriptMessage.tsx'
import { LeanToolResult } from '../tools/LeanToolResult.tsx'
import { ToolCallCard } from '../tools/ToolCallCard.tsx'
import { AssistantReplyBubble } from './AssistantReplyBubble.tsx'
import { AudioNote } from './AudioNote.tsx'
import { MessageMeta } from './MessageMeta.tsx'
import { DividerLine } from './Notes.tsx'
import { PhoneTaskResultLine } from './PhoneTaskResultLine.tsx'
import { QuoteBar } from './QuoteBar.tsx'
import { quoteOf } from './quoteLine.ts'

const isSeenText = (part: SessionMessagePart) =>
  part.type === 'text' && !isSuppressedTextPart(part) && !isBlank(part.text)

const isOrdinaryTool = (part: SessionMessagePart) =>
  (part.type === 'tool_use' && !isInlineCardTool(part.name)) ||
  (part.type === 'tool_result' && !isInlineCardTool(part.toolName))

/** A message of the assistant or of one of its tools, part by part. */
export function AssistantParts(props: TranscriptMessageProps) {
  const tr = useTr()
  const { message, part: half } = props
  const parts = mergeEmptyReasoning(message.content)
  const [first] = parts
  if (parts.length === 1 && first?.type === 'text' && first.text.startsWith('♻️')) {
    return <DividerLine>{first.text}</DividerLine>
  }

  const report = half === 'ops' ? undefined : parseTaskReport(message.phoneTaskResult)
  const echo = report?.unreported ? taskReportText(report, tr).trim() : undefined
  const lastText = parts.findLastIndex(isSeenText)
  const drawn = parts.map((part, index) => {
    if (half && isOrdinaryTool(part) !== (half === 'ops')) return null
    const key = nameOf(part, parts)
    const growing = message.live?.growing === true && index === parts.length - 1
    if (part.type === 'text') {
      if (!isSeenText(part) || part.text.trim() === echo) return null
      return <Reply key={key} {...props} text={part.text} growing={growing} isLast={index === lastText} />
    }
    return <Part key={key} message={message} part={part} index={index} growing={growing} />
  })
  return (
    <>
      {report && <PhoneTaskResultLine result={report} />}
      {drawn}
    </>
  )
}

/** The first text stays the first text when the stored message has a thought before it. */
const nameOf = (part: SessionMessagePart, parts: readonly SessionMessagePart[]) =>
  `${part.type} ${parts.filter(({ type }) => type === part.type).indexOf(part)}`

interface ReplyProps extends TranscriptMessageProps {
  text: string
  growing: boolean
  isLast: boolean
}

function Reply({ message, text, growing, isLast, running = false, ...actions }: ReplyProps) {
  const tr = useTr()
  const { onQuote, onContinueAfterUpstreamError } = actions
  const { quote, body } = parseQuotedText(text)
  const isPaused = isEmptyOutputRetry(message) && isLast
  const kind = emptyOutputKind(message)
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
      footer={
        isFinished && (
          <MessageMeta
            createdAt={message.createdAt}
            text={body}
            speed={isLast ? messageSpeedLabel(message) : undefined}
            aiGenerated
            onQuote={onQuote && (() => onQuote(quoteOf('assistant', body)))}
          />
        )
      }
    />
  )
}

interface PartProps {
  message: SessionMessage
  part: SessionMessagePart
  index: number
}

function Part({ message, part, index, growing }: PartProps & { growing: boolean }) {
  switch (part.type) {
    case 'reasoning':
      return <ReasoningBlock text={part.text} active={growing} lean={leanBlockRef(message, part, index)} />
    case 'tool_use':
      return <ToolCallCard name={part.name} input={part.input} />
    case 'tool_result':
      return <Result message={message} part={part} index={index} />
    case 'image':
      return part.hidden ? null : <ChatImage img={part} />
    case 'audio':
      return <AudioNote audio={part} />
    default:
      return null
  }
}

function Result({ message, part, index }: PartProps & { part: ToolResultPart }) {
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
