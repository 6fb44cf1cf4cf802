import { FusionCard } from '#agent/render/fusion/FusionCard.tsx'
import { LiveRunView } from '#agent/render/LiveRunView.tsx'
import { TranscriptMessage } from '#agent/render/TranscriptMessage.tsx'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import type { ChatItem, OperationsItem } from './grouping.ts'
import { OperationsCollapse } from './OperationsCollapse.tsx'

interface Props {
  item: ChatItem | OperationsItem
  running: boolean
  /** The messages that the list shows. */
  messageIds: ReadonlySet<string>
  onEdit?: (messageId: string, text: string) => void
  onQuote: (quote: Quote) => void
  /** Lets the assistant go on after the last message, should it have broken off there; not always possible. */
  onContinue?: () => Promise<unknown>
}

export function ChatRow({ item, ...props }: Props) {
  const { running, messageIds } = props
  switch (item.kind) {
    case 'operations':
      return (
        <OperationsCollapse
          operationId={item.operationId}
          count={item.count}
          running={item.items.some((inner) => inner.kind === 'run' && inner.running && !isDone(inner.live))}
        >
          {item.items.map((inner) => (
            <ChatRow key={inner.key} item={inner} {...props} />
          ))}
        </OperationsCollapse>
      )
    case 'message':
      return (
        <TranscriptMessage
          message={item.message}
          mi={item.mi}
          part={item.part}
          running={running}
          onEditResend={props.onEdit}
          onQuote={props.onQuote}
          onContinueAfterUpstreamError={item.isLast ? props.onContinue : undefined}
        />
      )
    case 'run':
      return <LiveRunView live={item.live} running={item.running} renderedMessageIds={messageIds} />
    case 'fusion':
      return (
        <RowBoundary record={item.fusion}>
          <FusionCard fusion={item.fusion} />
        </RowBoundary>
      )
  }
}

const isDone = ({ blocks }: LiveRun) => blocks.every((block) => block.kind !== 'tool' || block.tool.done)
