import type { StoredFusionRun } from '#agent/mirror/transcriptWindow.ts'
import { fusionOfMessage } from '#agent/render/foldFusion.ts'
import type { FusionRun, LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { isCarriedMessage } from '#shared/transcript/userTurns.ts'
import type { RetainedRun } from '../model.ts'
import { type FoldedRun, foldAgainstHistory, type KeyedBlock } from './foldAgainstHistory.ts'
import { type KeptRun, keptRun } from './keptRun.ts'
import { toldCallsIn, withoutToldCalls } from './toldCalls.ts'

export interface MessageRow {
  kind: 'msg'
  msg: SessionMessage
  /** Its place in the whole transcript. */
  mi?: number
}

/** A stretch of what a turn has produced. */
export interface RunRow {
  kind: 'live' | 'retained'
  runId: string
  blocks: readonly KeyedBlock[]
  /** With the end of the turn: the turn itself, for its status. */
  run?: LiveRun
}

/** Several models deliberated before the assistant answered. */
interface FusionRow {
  kind: 'fusion'
  run: StoredFusionRun
  /** What the present turn tells of the deliberation, which may be ahead. */
  live?: FusionRun
}

export type ChatListRow = MessageRow | RunRow | FusionRow

export interface ChatListState {
  messages: readonly SessionMessage[]
  msgOffset: number
  /** How many of the last messages are drawn. */
  shownCount: number
  fusionRuns?: readonly StoredFusionRun[]
  retained: readonly RetainedRun[]
  live?: LiveRun
  /** The run that `live` is of. */
  runId: string
}

/** The rows of a conversation, oldest first. What both the history and a run have is in one of them only. */
export function assembleChatRows(state: ChatListState): ChatListRow[] {
  const { live, runId, fusionRuns = [] } = state
  const messages = withPaused(state.messages, live?.pausedMessage)
  const cut = Math.max(0, messages.length - state.shownCount)
  const retained = state.retained.map((run) => keptRun(run, messages))
  const ownFusion = live && storedFusionOf(live, messages, fusionRuns)
  const folded = live && foldAgainstHistory(live, runId, messages, { hasFusion: ownFusion !== undefined })
  const history = historyRows(messages.slice(cut), state.msgOffset + cut, drawnByRuns(retained, folded))
  const fusions = fusionRuns.map(
    (run): FusionRow => ({
      kind: 'fusion',
      run,
      live: run === ownFusion ? fusionOfMessage(live!) : undefined,
    }),
  )
  const rows = placeRetained(withFusions(history, messages.slice(cut), fusions), retained)
  if (!folded) return rows
  const isWhole = state.msgOffset + cut === 0
  const blocks = isWhole ? folded.blocks : withoutEarlier(folded.blocks, live, messages.slice(cut))
  return interleave(rows, state, blocks)
}

const withPaused = (messages: readonly SessionMessage[], paused: SessionMessage | undefined) =>
  paused && !messages.some(({ id }) => id === paused.id) ? [...messages, paused] : messages

/** What the runs show, so that the history leaves it out. */
interface DrawnByRuns {
  messageIds: ReadonlySet<string>
  retainedTools: ReadonlySet<string>
  liveTools: ReadonlySet<string>
  ahead: FoldedRun['ahead']
}

const toolIds = (blocks: readonly KeyedBlock[]) =>
  blocks.flatMap(({ block }) => (block.kind === 'tool' ? block.tool.id : []))

const drawnByRuns = (retained: readonly KeptRun[], folded: FoldedRun | undefined): DrawnByRuns => ({
  messageIds: new Set(retained.flatMap(({ messageIds }) => messageIds)),
  retainedTools: new Set(retained.flatMap(({ blocks }) => toolIds(blocks))),
  liveTools: new Set(toolIds(folded?.blocks ?? [])),
  ahead: folded?.ahead ?? new Map(),
})

function historyRows(messages: readonly SessionMessage[], firstIndex: number, drawn: DrawnByRuns) {
  const { messageIds, retainedTools, liveTools, ahead } = drawn
  const told = toldCallsIn(messages)
  return messages.flatMap((stored, at): MessageRow[] => {
    const isRetained =
      messageIds.has(stored.id) ||
      (stored.role === 'tool' &&
        stored.content.length > 0 &&
        stored.content.every((part) => part.type === 'tool_result' && retainedTools.has(part.toolUseId)))
    const msg = withoutTools(withoutToldCalls(ahead.get(stored.id) ?? stored, told), liveTools)
    const isDrawn = !isCarriedMessage(stored) && !isRetained && msg.content.length > 0
    return isDrawn ? [{ kind: 'msg', msg, mi: firstIndex + at }] : []
  })
}

/** The same message when it has none of the tools. */
function withoutTools(message: SessionMessage, tools: ReadonlySet<string>): SessionMessage {
  const content = message.content.filter(
    (part) =>
      !(part.type === 'tool_use' && tools.has(part.id)) &&
      !(part.type === 'tool_result' && tools.has(part.toolUseId)),
  )
  return content.length < message.content.length ? { ...message, content } : message
}

/** The history's record of the deliberation that the present turn began with, once it has one. */
function storedFusionOf(
  live: LiveRun,
  messages: readonly SessionMessage[],
  fusionRuns: readonly StoredFusionRun[],
) {
  const prompt = messages.findLast(({ role, insertedMidRun }) => role === 'user' && !insertedMidRun)
  if (!fusionOfMessage(live) || !prompt?.createdAt || prompt.isLeaving) return undefined
  return fusionRuns.findLast(({ createdAt }) => createdAt >= prompt.createdAt!)
}

/** Puts each deliberation before the first message that came after it. */
function withFusions(
  rows: readonly MessageRow[],
  shown: readonly SessionMessage[],
  fusions: readonly FusionRow[],
): ChatListRow[] {
  const own = shown.filter((message) => !isCarriedMessage(message))
  const from = Math.min(...own.map(({ createdAt = 0 }) => createdAt))
  const waiting = fusions
    .filter(({ run }) => run.createdAt >= from)
    .sort((a, b) => a.run.createdAt - b.run.createdAt)
  const placed = rows.flatMap((row): ChatListRow[] => {
    const { createdAt = Number.NEGATIVE_INFINITY } = row.msg
    const later = waiting.findIndex(({ run }) => run.createdAt > createdAt)
    return [...waiting.splice(0, later < 0 ? waiting.length : later), row]
  })
  return [...placed, ...waiting]
}

/** Puts each run that the history lacks after the message it followed, or else where its time is. */
function placeRetained(rows: readonly ChatListRow[], retained: readonly KeptRun[]): ChatListRow[] {
  const placed = [...rows]
  const lastAfter = new Map<string, ChatListRow>()
  for (const run of retained) {
    const { afterMessageId = '', at } = run
    const anchor = lastAfter.get(afterMessageId) ?? placed.find((row) => messageIdOf(row) === afterMessageId)
    const later = placed.findIndex((row) => row.kind === 'msg' && (row.msg.createdAt ?? 0) > at)
    const own = retainedRows(run, placed)
    placed.splice(anchor ? placed.indexOf(anchor) + 1 : later < 0 ? placed.length : later, 0, ...own)
    if (anchor) lastAfter.set(afterMessageId, own.at(-1)!)
  }
  return placed
}

const messageIdOf = (row: ChatListRow) => (row.kind === 'msg' ? row.msg.id : undefined)

/** A run that gave up ends with a message, which then holds part of the run's text. */
function retainedRows({ runId, live, blocks }: KeptRun, rows: readonly ChatListRow[]): ChatListRow[] {
  const { pausedMessage: paused } = live
  if (!paused) return [{ kind: 'retained', runId, blocks, run: live }]
  const isInPaused = ({ block }: KeyedBlock) =>
    (block.kind === 'text' || block.kind === 'reasoning') &&
    block.messageId === paused.id &&
    paused.content.some((part) => part.type === block.kind && part.text.startsWith(block.text))
  const row: RunRow = {
    kind: 'retained',
    runId,
    blocks: blocks.filter((block) => !isInPaused(block)),
    run: live,
  }
  return rows.some((other) => messageIdOf(other) === paused.id) ? [row] : [row, { kind: 'msg', msg: paused }]
}

/** The run without what it was told further up than the first message in sight. */
function withoutEarlier(
  blocks: readonly KeyedBlock[],
  { messageIds = [] }: LiveRun,
  shown: readonly SessionMessage[],
) {
  const inSight = new Set(shown.map(({ id }) => id))
  const first = messageIds.findIndex((id) => inSight.has(id))
  const earlier = new Set(messageIds.slice(0, Math.max(0, first)))
  return blocks.filter(({ block }) => !('unread' in block && !block.unread && earlier.has(block.id)))
}

/** Lets the run go on around the messages that the user sent in the middle of it. */
function interleave(
  rows: readonly ChatListRow[],
  { live, runId }: ChatListState,
  blocks: readonly KeyedBlock[],
): ChatListRow[] {
  const places = new Map(
    blocks.flatMap(({ block }, at) =>
      block.kind === 'user' || block.kind === 'note' ? [[block.id, at] as const] : [],
    ),
  )
  let next = 0
  const before = rows.flatMap((row): ChatListRow[] => {
    const at = places.get(messageIdOf(row) ?? '') ?? -1
    if (at < next) return [row]
    const stretch = blocks.slice(next, at)
    next = at + 1
    return stretch.length > 0 ? [{ kind: 'live', runId, blocks: stretch }, row] : [row]
  })
  return [...before, { kind: 'live', runId, blocks: blocks.slice(next), run: live }]
}
