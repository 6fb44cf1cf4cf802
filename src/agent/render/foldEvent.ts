/*
 * Turns the events of an agent's stream into changes of one live run: its blocks, the phase line
 * below them and a few facts about messages. Each event type has a fold in a table, and the caller
 * decides how the change is applied. The folds share currentMessageStart, which tells whose text
 * is being written and at which block it began; removing blocks has to keep that position right.
 * Events may repeat, come without their announcement or take back earlier ones, so blocks are
 * looked up by id before new ones are added.
 */
import { tr } from '#i18n/locale.ts'
import { parseTaskReport } from '#shared/tasks/taskReports.ts'
import {
  emptyOutputKind,
  emptyOutputRetryingText,
  isEmptyOutputRetry,
  isRetryExhaustedNotice,
} from '#shared/transcript/emptyOutput.ts'
import type {
  AgentStreamEvent,
  LiveRun,
  LiveRunBlock,
  StreamEventOf,
  StreamEventType,
} from '#shared/transcript/liveRun.ts'
import { toolOutputText } from '#shared/transcript/reasoning.ts'
import { imagesOf, type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import { fusionFolds } from './foldFusion.ts'
import { otherProcessNotice, phases } from './phaseTexts.ts'

type Fold<Type extends StreamEventType> = (run: LiveRun, event: StreamEventOf<Type>) => void
/**
 * Demands a fold for every event type, so a new type doesn't compile until it has one.
 */
type Folds = { [Type in StreamEventType]: Fold<Type> }
type ToolBlock = Extract<LiveRunBlock, { kind: 'tool' }>

/**
 * Lets one event of the stream change the live run: `update` gets the change once, and not at all for an event
 * that changes nothing.
 */
export function applyLiveRunEvent(event: AgentStreamEvent, update: (change: (run: LiveRun) => void) => void) {
  // Only the table's own keys count, so an unknown type or an inherited name such as 'toString' is
  // passed over.
  if (!Object.hasOwn(folds, event.type) || (event.type === 'fusion-delta' && event.reasoning)) return
  // The compiler can't tell that this fold and this event belong together; looking it up by the
  // event's own type makes sure of it.
  const fold = folds[event.type] as Fold<StreamEventType>
  update((run) => fold(run, event as StreamEventOf<StreamEventType>))
}

const writtenId = (run: LiveRun) => run.currentMessageStart?.id

/**
 * Leaves the key out when no message is being written; takeBack passes over blocks without it.
 */
const inMessage = (run: LiveRun) => {
  const messageId = writtenId(run)
  return messageId === undefined ? {} : { messageId }
}

/**
 * Keeps ids in the order of their first mention; a message told again keeps its place.
 */
function remember(run: LiveRun, id: string) {
  run.messageIds ??= []
  if (!run.messageIds.includes(id)) run.messageIds.push(id)
}

/**
 * Lengthens the last block if it has the same kind and message, and otherwise begins a new one.
 * Any text also ends the wait for output, so the phase goes.
 */
function append(run: LiveRun, kind: 'text' | 'reasoning', text: string) {
  run.noOutputReason = undefined
  run.phase = null
  const last = run.blocks.at(-1)
  if (last?.kind === kind && last.messageId === writtenId(run)) last.text += text
  else run.blocks.push({ kind, text, ...inMessage(run) })
}

/** Ids are unique and the newest call is the one that is spoken of, so the search begins at the end. */
const findTool = (run: LiveRun, id: string) =>
  run.blocks.findLast((block): block is ToolBlock => block.kind === 'tool' && block.tool.id === id)?.tool

/**
 * Clears the phase only together with an empty-output reason, so another line, such as that of a
 * waiting lease, outlives tool events.
 */
function clearEmptyOutput(run: LiveRun) {
  if (!run.noOutputReason) return
  run.noOutputReason = undefined
  run.phase = null
}

/** Removes blocks and keeps the place of the message being written. */
function dropBlocks(run: LiveRun, dropped: (block: LiveRunBlock, at: number) => boolean) {
  const start = run.currentMessageStart
  let before = 0
  run.blocks = run.blocks.filter((block, at) => {
    if (!dropped(block, at)) return true
    // Counts what goes before the message's start. If the start is block 1 and block 0 is removed,
    // the start becomes 0.
    if (start && at < start.block) before++
    return false
  })
  // Moved after the filter has finished, because the callers' tests compare against the old
  // positions.
  if (start) start.block -= before
}

/** Takes back what was written of a message, but for calls that did something. */
function takeBack(run: LiveRun, messageId: string) {
  dropBlocks(
    run,
    (block) =>
      'messageId' in block &&
      block.messageId === messageId &&
      !(block.kind === 'tool' && (block.tool.done || block.tool.output)),
  )
}

const findDelivery = (run: LiveRun, id: string) =>
  run.blocks.find((block) => (block.kind === 'user' || block.kind === 'note') && block.id === id)

function insertDelivery(run: LiveRun, message: SessionMessage, asUser: boolean) {
  // A delivery may be told as prepared and again as inserted; the first block stays.
  if (findDelivery(run, message.id)) return
  const { id } = message
  const text = visibleText(message)
  const images = imagesOf(message)
  // A message with nothing to show leaves no block, and its id isn't remembered either.
  if (!text && !images.length) return
  const unread = message.deliveryUnread === true
  run.blocks.push(
    asUser
      ? {
          kind: 'user',
          id,
          text,
          unread,
          ...(message.deliveryWithdrawn === true && { withdrawn: true }),
          ...(images.length && { images }),
        }
      : { kind: 'note', id, text, consumed: message.deliveryConsumed === true, unread },
  )
  remember(run, id)
}

const folds: Folds = {
  ...fusionFolds,

  'message-start'(run, event) {
    // Whoever follows a run again is told the present message from its beginning.
    takeBack(run, event.messageId)
    // Comes after takeBack, so that the block length stored below no longer counts what was taken
    // back.
    remember(run, event.messageId)
    const reason = event.noOutputReason && emptyOutputKind(event)
    if (reason) {
      run.noOutputReason = reason
      run.phase = tr(emptyOutputRetryingText(reason))
    }
    // Points at the block that will come next, which doesn't exist yet.
    run.currentMessageStart = { id: event.messageId, block: run.blocks.length, textOffset: 0 }
  },

  'text-delta': (run, { text }) => append(run, 'text', text),
  'reasoning-delta': (run, { text }) => append(run, 'reasoning', text),

  'tool-call-start'(run, { id, name }) {
    run.noOutputReason = undefined
    run.phase = null
    const tool = findTool(run, id)
    // An empty name doesn't wipe out one that is already known.
    if (tool) tool.name = name || tool.name
    else run.blocks.push({ kind: 'tool', tool: { id, name, input: {}, pending: true }, ...inMessage(run) })
  },

  'tool-call'(run, { block: { id, name, input } }) {
    clearEmptyOutput(run)
    const tool = findTool(run, id)
    // The input is complete now, so the call is no longer pending and dropAbandonedCalls will
    // leave it alone.
    if (tool) Object.assign(tool, { name: name || tool.name, input, pending: false })
    else run.blocks.push({ kind: 'tool', tool: { id, name, input }, ...inMessage(run) })
  },

  'tool-output'(run, { toolUseId, chunk }) {
    clearEmptyOutput(run)
    const tool = findTool(run, toolUseId)
    // Output may come in many chunks, which are joined here until the result replaces them.
    if (tool) tool.output = (tool.output ?? '') + chunk
    else run.blocks.push({ kind: 'tool', tool: { id: toolUseId, name: 'tool', input: {}, output: chunk } })
  },

  'tool-result'(run, { result }) {
    clearEmptyOutput(run)
    const { toolUseId: id, toolName, isError, images, details } = result
    let tool = findTool(run, id)
    if (!tool) {
      tool = { id, name: toolName || 'tool', input: {} }
      // The block holds the same object as the variable, so the assignment below fills it in
      // either case.
      run.blocks.push({ kind: 'tool', tool })
    }
    // The output is replaced, not extended: the result stands for all that was streamed. A missing
    // tool name keeps the one from the call.
    Object.assign(tool, {
      name: toolName || tool.name,
      pending: false,
      output: toolOutputText(result),
      isError,
      images,
      details,
      done: true,
    })
  },

  'compaction-start'(run, { tokensBefore }) {
    run.phase = phases.compacting(tokensBefore)
  },

  compaction(run, { tokensBefore, tokensAfter }) {
    run.phase = null
    run.blocks.push({ kind: 'compaction', text: phases.compacted(tokensBefore, tokensAfter) })
  },

  'delivery-prepared': (run, { message }) => insertDelivery(run, message, true),
  'user-inserted': (run, { message }) => insertDelivery(run, message, message.insertedMidRun === true),

  'delivery-consumed'(run, { message }) {
    // Finds nothing if the delivery was never inserted, and then nothing changes.
    const block = findDelivery(run, message.id)
    if (block?.kind === 'user') block.unread = false
    if (block?.kind === 'note') Object.assign(block, { consumed: true, unread: false })
  },

  'delivery-withdrawn'(run, { id }) {
    const block = run.blocks.find((candidate) => candidate.kind === 'user' && candidate.id === id)
    if (block?.kind === 'user') block.withdrawn = true
  },

  'lease-wait'(run, { wait }) {
    if (wait) {
      const line = otherProcessNotice(wait)
      // Keeps the phase from before the first wait. A second wait in a row must not save the first
      // one's line, or it would come back at the end.
      run.leaseWait = { line, prev: run.leaseWait ? run.leaseWait.prev : (run.phase ?? null) }
      run.phase = line
    } else if (run.leaseWait) {
      // Restores the old phase only if the waiting line still stands; whatever has replaced it
      // meanwhile is newer.
      if (run.phase === run.leaseWait.line) run.phase = run.leaseWait.prev
      run.leaseWait = undefined
    }
  },

  'phone-task-result'(run, { result }) {
    // A result that can't be parsed keeps the report from before.
    run.phoneTaskResult = parseTaskReport(result) ?? run.phoneTaskResult
  },

  'image-read-progress'(run, event) {
    // Compares with the opening words of its own line, so finishing the pictures doesn't clear a
    // phase set by something else.
    if (event.phase !== 'completed') run.phase = phases.readingImages(event)
    else if (run.phase?.startsWith(phases.readingImagesOpening())) run.phase = null
  },

  'turn-retry'(run, event) {
    const reason = emptyOutputKind(event)
    run.noOutputReason = reason
    const { discardedMessageId } = event
    if (discardedMessageId) {
      takeBack(run, discardedMessageId)
      // Without this, later text would be marked as part of the discarded message.
      if (writtenId(run) === discardedMessageId) run.currentMessageStart = undefined
      run.messageIds = run.messageIds?.filter((id) => id !== discardedMessageId)
    }
    run.phase = reason ? tr(emptyOutputRetryingText(reason)) : phases.retrying(event)
  },

  'gateway-notice'(run, { notice }) {
    const message = notice?.message?.trim()
    // The same notice is listed once, compared after trimming; a blank one is ignored.
    if (message && !run.notices?.includes(message)) run.notices = [...(run.notices ?? []), message]
  },

  usage(run, { message }) {
    run.lastUsage = message.usage
  },

  error(run, { message }) {
    // The pause is already shown through pausedMessage, so its closing notice isn't written as
    // text too.
    if (!isRetryExhaustedNotice(run.pausedMessage, message)) append(run, 'text', `\n\n⚠️ ${message}`)
  },

  done: clearEmptyOutput,
  aborted: clearEmptyOutput,

  'message-stop'(run, { message }) {
    remember(run, message.id)
    // The reason is cleared if it belongs to the message that stops, or if none is being written;
    // the end of another message leaves it.
    if (run.noOutputReason && (writtenId(run) ?? message.id) === message.id) clearEmptyOutput(run)
    if (isEmptyOutputRetry(message)) {
      run.pausedMessage = message
      run.phase = null
    }
    // What follows concerns the calls and the report of an assistant's message.
    if (message.role !== 'assistant') return
    // Has to run before settleFinalText, which forgets the start that is needed here.
    dropAbandonedCalls(run, message)
    const report = parseTaskReport(message.phoneTaskResult)
    if (!report) return
    run.phoneTaskResult = report
    settleFinalText(run, message)
  },
}

/** A call that was begun but isn't in the finished message never ran. */
function dropAbandonedCalls(run: LiveRun, message: SessionMessage) {
  // If another message is being written, its position says nothing about this one, and only the
  // form of the id below can decide.
  const start = run.currentMessageStart?.id === message.id ? run.currentMessageStart.block : undefined
  const called = new Set(message.content.flatMap((part) => (part.type === 'tool_use' ? [part.id] : [])))
  dropBlocks(run, (block, at) => {
    // Calls of other messages stay; those that carry no message id are examined further.
    if (block.kind !== 'tool' || (block.messageId !== undefined && block.messageId !== message.id))
      return false
    const { id, pending, done, output } = block.tool
    if (!pending || done || output || called.has(id)) return false
    // A call goes if its id is "call_" with digits, like call_7, wherever it stands, or if it lies
    // at or after the message's start.
    return /^call_\d+$/.test(id) || (start !== undefined && at >= start)
  })
}

/** The report's message takes the place of what was streamed of it. */
function settleFinalText(run: LiveRun, message: SessionMessage) {
  const text = visibleText(message)
  const start = run.currentMessageStart
  if (start?.id === message.id) {
    const first = run.blocks[start.block]
    // Keeps the part of the first block that precedes the message. With an offset of 0, as
    // 'message-start' sets it, that is nothing.
    const kept = first?.kind === 'text' ? first.text.slice(0, start.textOffset) : ''
    run.blocks.splice(start.block)
    if (kept + text) run.blocks.push({ kind: 'text', text: kept + text })
    // The message is settled, so text that comes later no longer counts as part of it.
    run.currentMessageStart = undefined
    return
  }
  const last = run.blocks.at(-1)
  // With no known start nothing can be cut out; the text is added unless the last block already
  // ends with it, so it isn't shown twice.
  if (text && !(last?.kind === 'text' && last.text.endsWith(text))) run.blocks.push({ kind: 'text', text })
}
