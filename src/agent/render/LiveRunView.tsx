/*
 * Draws what a turn has produced as a column of blocks, followed by the task result, the gateway
 * notices and a status line. LiveRunView decides which blocks appear and gives them their keys,
 * and Block turns each kind into its bubble or card. The caller's `running` goes down to both
 * Block and Phase, and nothing looks busy without it. Text and reasoning also have to be the last
 * block to look active.
 */
import { useTr } from '#i18n/locale.ts'
import { parseTaskReport, taskReportText } from '#shared/tasks/taskReports.ts'
import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import type { LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import { FusionCard } from './fusion/FusionCard.tsx'
import { AssistantReplyBubble } from './message/AssistantReplyBubble.tsx'
import { deliveryReceiptOf, MessageReceipt, receiptOf } from './message/MessageReceipt.tsx'
import styles from './message/message.module.css'
import { NoteInsertion } from './message/NoteInsertion.tsx'
import { DividerLine, StatusLine } from './message/Notes.tsx'
import { OwnMessage } from './message/own/OwnMessage.tsx'
import { UserMessageBubbles } from './message/own/UserMessageBubbles.tsx'
import { PhoneTaskResultLine } from './message/PhoneTaskResultLine.tsx'
import { ReasoningBlock } from './reasoning/ReasoningBlock.tsx'
import { ToolCallCard } from './tools/ToolCallCard.tsx'

interface LiveRunViewProps {
  /** A whole run, or one with a single block of it. */
  live: LiveRun
  /** The turn is in progress and this view shows its end. */
  running: boolean
  /** Messages that the list draws from the stored history. */
  renderedMessageIds: ReadonlySet<string>
}

/** After these nothing else says that the assistant is at work. */
const silent: ReadonlySet<LiveRunBlock['kind']> = new Set(['user', 'note', 'fusion'])

/** What a turn has produced so far, and the line that says what it is doing. */
export function LiveRunView({ live, running, renderedMessageIds }: LiveRunViewProps) {
  'use no memo' // The blocks of a run change in place.
  const tr = useTr()
  const { blocks, phase, notices = [] } = live
  const report = parseTaskReport(live.phoneTaskResult)
  // Set only for a report flagged `unreported`: a text block with the same words is then left out,
  // as the result line below draws that report. Both sides are trimmed, so line breaks at the ends
  // don't spoil the match. Otherwise it is undefined and matches no text.
  const echo = report?.unreported ? taskReportText(report, tr).trim() : undefined
  const last = blocks.at(-1)
  // Judged by the last block of the run, even if that one is hidden below. A running turn without
  // blocks, or one ending in a note, gets the thinking line; one ending in text gets a line only
  // if `phase` has words.
  const waits = running && (!last || silent.has(last.kind))
  return (
    <>
      {blocks.map((block, index) => {
        if (block.kind === 'text' && block.text.trim() === echo) return null
        if ('id' in block && renderedMessageIds.has(block.id)) return null
        return (
          <RowBoundary key={keyOf(block, index)} record={block}>
            <Block block={block} running={running} isLast={block === last} />
          </RowBoundary>
        )
      })}
      {report && <PhoneTaskResultLine result={report} />}
      <GatewayNoticeLines lines={notices} />
      {(phase || waits) && <Phase phase={phase || tr('思考中…')} running={running} />}
    </>
  )
}

/** Cards keep their state when a block moves from one view to another. */
function keyOf(block: LiveRunBlock, index: number) {
  // The index counts hidden blocks too, because the caller returns null for them rather than
  // filtering, so hiding one doesn't shift the keys after it. A tool `t1` in third place gets `2
  // t1`.
  if (block.kind === 'tool') return `${index} ${block.tool.id}`
  return 'id' in block ? `${index} ${block.id}` : index
}

function Block({ block, running, isLast }: { block: LiveRunBlock; running: boolean; isLast: boolean }) {
  'use no memo'
  switch (block.kind) {
    case 'text':
      return <AssistantReplyBubble text={block.text} streaming={running && isLast} />
    case 'reasoning':
      return <ReasoningBlock text={block.text} active={running && isLast} />
    case 'tool': {
      // `id` is taken out so that it isn't spread into the card. A call left pending when the run
      // ended has `pending`, `finished` and `running` all false, so it doesn't seem to go on.
      const { id: _, pending, done, ...call } = block.tool
      return (
        <ToolCallCard
          {...call}
          pending={running && pending === true}
          finished={done === true}
          running={running && !done}
        />
      )
    }
    case 'user':
      // A user block can also be a machine's turn, which is drawn as an inserted note instead of
      // the user's own bubble. This branch passes `deliveryConsumed` as true, while a note block
      // passes its own `consumed`.
      return machineTurnOf(block.text, block.id) ? (
        <NoteInsertion
          id={block.id}
          text={block.text}
          receipt={deliveryReceiptOf({
            id: block.id,
            deliveryConsumed: true,
            deliveryUnread: block.unread,
            deliveryWithdrawn: block.withdrawn,
          })}
        />
      ) : (
        <OwnMessage>
          <UserMessageBubbles id={block.id} text={block.text} images={block.images} />
          <p className={styles.facts}>
            <MessageReceipt
              state={receiptOf({ deliveryUnread: block.unread, deliveryWithdrawn: block.withdrawn })}
            />
          </p>
        </OwnMessage>
      )
    case 'note':
      return (
        <NoteInsertion
          id={block.id}
          text={block.text}
          receipt={deliveryReceiptOf({
            id: block.id,
            deliveryConsumed: block.consumed,
            deliveryUnread: block.unread,
          })}
        />
      )
    case 'compaction':
      return <DividerLine>{block.text}</DividerLine>
    case 'fusion':
      return <FusionCard fusion={block.fusion} />
  }
}

/** What a gateway between the computer and the model has to say. */
const GatewayNoticeLines = ({ lines }: { lines: readonly string[] }) =>
  lines.map((line) => (
    <p key={line} className={styles.status}>
      {line}
    </p>
  ))

function Phase({ phase, running }: { phase: string; running: boolean }) {
  const tr = useTr()
  // `phase` is compared with the translated sentence, so it has to arrive translated into the
  // current language, or the line isn't marked as restored.
  return (
    <StatusLine busy={running} restored={phase === tr('未确认的流式缓存，正在与电脑同步…')}>
      {phase}
    </StatusLine>
  )
}
