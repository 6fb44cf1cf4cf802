import type { StoredFusionRun } from '#agent/mirror/transcriptWindow.ts'
import { tr } from '#i18n/locale.ts'
import { parseTaskReport, taskReportText } from '#shared/tasks/taskReports.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { isInlineCardTool, type MessageLayout, messageLayout } from '#shared/transcript/layout.ts'
import type { FusionRun, LiveRun, LiveRunBlock } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ChatListRow, MessageRow, RunRow } from './assembleChatRows.ts'

/** One thing that the list draws. Its key stays the same while the conversation goes on. */
export type ChatItem = { key: string } & (
  | { kind: 'message'; message: SessionMessage; mi?: number; part?: 'ops' | 'inline'; isLast: boolean }
  /** One block of a run, or its status without any. */
  | { kind: 'run'; live: LiveRun; running: boolean }
  | { kind: 'fusion'; fusion: FusionRun }
)

/** Consecutive tool calls, folded into one line. */
export interface OperationsItem {
  kind: 'operations'
  key: string
  /** Its first call, by which the screen remembers whether it is open. */
  operationId: string
  /** How many calls it holds. */
  count: number
  items: readonly ChatItem[]
}

/** Says what the run does, without any of its output. */
export const isStatus = (item: ChatItem | OperationsItem) =>
  item.kind === 'run' && item.running && item.live.blocks.length === 0

/** Decides what the rows are drawn as; `running` says that the live run is still in progress. */
export function groupRows(rows: readonly ChatListRow[], running: boolean): (ChatItem | OperationsItem)[] {
  const groups = new Groups()
  const lastMessage = rows.findLast((row) => row.kind === 'msg')
  for (const row of rows) {
    if (row.kind === 'msg') addMessage(groups, row, row === lastMessage)
    else if (row.kind === 'fusion') groups.addFusion(row.live ?? toFusionRun(row.run))
    else addRun(groups, row, running && row.kind === 'live' && row.run !== undefined)
  }
  return groups.finish()
}

/** Collects what is drawn; operations wait in an open group until something else ends it. */
class Groups {
  readonly #drawn: (ChatItem | OperationsItem)[] = []
  readonly #keys = new Set<string>()
  #open: { items: ChatItem[]; calls: Set<string> } | undefined
  #lastPrompt = ''

  /** Named after the message that it is about, so that it stays open when the history has it. */
  addFusion(fusion: FusionRun) {
    // While it goes on it changes in place.
    this.addAlone({ kind: 'fusion', key: `fusion:${this.#lastPrompt}`, fusion: { ...fusion } })
  }

  addAlone(item: ChatItem) {
    this.#close()
    if (item.kind === 'message' && item.message.role === 'user') this.#lastPrompt = item.message.id
    if (!this.#joinsLast(item)) this.#drawn.push(this.#named(item))
  }

  /** A thought and the words that follow it are one message. */
  #joinsLast(item: ChatItem) {
    const last = this.#drawn.at(-1)
    if (item.kind !== 'message' || last?.kind !== 'message' || !last.message.live) return false
    if (item.message.id !== last.message.id) return false
    last.message = { ...item.message, content: [...last.message.content, ...item.message.content] }
    return true
  }

  addOperation(item: ChatItem, calls: readonly string[]) {
    this.#open ??= { items: [], calls: new Set() }
    this.#open.items.push(this.#named(item))
    for (const call of calls) this.#open.calls.add(call)
  }

  /** What belongs to the calls around it, and is drawn in another way where there are none. */
  addBetween(item: ChatItem, alone: ChatItem) {
    if (this.#open) this.addOperation(item, [])
    else this.addAlone(alone)
  }

  finish() {
    this.#close()
    return this.#drawn
  }

  #close() {
    if (!this.#open) return
    const { items, calls } = this.#open
    const [operationId] = calls
    if (operationId !== undefined && calls.size > 1) {
      const key = this.#unused(`operations:${operationId}`)
      this.#drawn.push({ kind: 'operations', key, operationId, count: calls.size, items })
    } else this.#drawn.push(...items)
    this.#open = undefined
  }

  #named = (item: ChatItem): ChatItem => ({ ...item, key: this.#unused(item.key) })

  /** Computers may send the same id twice. */
  #unused(key: string) {
    let unused = key
    for (let n = 2; this.#keys.has(unused); n++) unused = `${key}~${n}`
    this.#keys.add(unused)
    return unused
  }
}

const layouts = new WeakMap<SessionMessage, MessageLayout>()

/** Reads each message once, however often the list is drawn. */
function layoutOf(message: SessionMessage) {
  const layout = layouts.get(message) ?? messageLayout(message)
  layouts.set(message, layout)
  return layout
}

function addMessage(groups: Groups, { msg: message, mi }: MessageRow, isLast: boolean) {
  const { inline, cards } = layoutOf(message)
  const whole = { kind: 'message' as const, key: `message:${message.id}`, message, mi, isLast }
  if (!cards) {
    if (inline) groups.addAlone(whole)
    return
  }
  const calls = message.content.flatMap((part) =>
    part.type === 'tool_use' && !isInlineCardTool(part.name) ? part.id : [],
  )
  if (inline) {
    groups.addAlone({ ...whole, part: 'inline' })
    groups.addOperation({ kind: 'message', key: `${whole.key}:ops`, message, part: 'ops', isLast }, calls)
  } else groups.addOperation(whole, calls)
}

function addRun(groups: Groups, { runId, blocks, run }: RunRow, running: boolean) {
  const { phase, phoneTaskResult, notices, pausedMessage } = run ?? {}
  const echo = reportEcho(phoneTaskResult)
  const last = blocks.at(-1)
  for (const { key, block } of blocks) {
    if (block.kind === 'text' && echo && block.text.trim() === echo) continue
    if (block.kind === 'fusion') {
      groups.addFusion(block.fusion)
      continue
    }
    const isGrowing = running && (block.kind === 'tool' || (!phase && block === last?.block))
    const item: ChatItem = { kind: 'run', key, live: { blocks: [block] }, running: isGrowing }
    if (block.kind === 'reasoning') groups.addBetween(item, writtenMessage(block, isGrowing) ?? item)
    else if (isOperation(block, running)) groups.addOperation(item, [block.tool.id])
    else groups.addAlone(writtenMessage(block, isGrowing) ?? item)
  }
  const isBare = blocks.length === 0 && !pausedMessage
  if (run && (phase || phoneTaskResult || notices?.length || isBare)) {
    const isWaiting = running && (Boolean(phase) || blocks.length === 0)
    groups.addAlone({ kind: 'run', key: `status:${runId}`, live: { ...run, blocks: [] }, running: isWaiting })
  }
}

/** Words are drawn as the message that they will be: what is on screen stays as it is when the history has them. */
function writtenMessage(block: LiveRunBlock, growing: boolean): ChatItem | undefined {
  if ((block.kind !== 'text' && block.kind !== 'reasoning') || !block.messageId) return undefined
  const { kind: type, text, messageId: id } = block
  const message: SessionMessage = { id, role: 'assistant', content: [{ type, text }], live: { growing } }
  return { kind: 'message', key: `message:${id}`, message, isLast: false }
}

/** The text that a phone task ends with says the same as the line below it. */
function reportEcho(phoneTaskResult: LiveRun['phoneTaskResult']) {
  const report = parseTaskReport(phoneTaskResult)
  return report?.unreported ? taskReportText(report, tr).trim() : undefined
}

type ToolBlock = Extract<LiveRunBlock, { kind: 'tool' }>

/** What a browser shows while it works stays in sight. */
function isOperation(block: LiveRunBlock, running: boolean): block is ToolBlock {
  if (block.kind !== 'tool' || isInlineCardTool(block.tool.name)) return false
  const { name, done, output = '' } = block.tool
  return !(name === 'browser' && running && !done && !isBlank(output))
}

const toFusionRun = ({ createdAt: _, rounds = 0, consults, ...run }: StoredFusionRun): FusionRun => ({
  ...run,
  rounds,
  round: rounds,
  ...(consults && { consults: consults.map(({ round, question }) => ({ round, question })) }),
  consultActive: null,
})
