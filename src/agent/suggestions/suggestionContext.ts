/*
 * Decides whether a conversation has come to a point where the user's next message can be guessed,
 * and cuts it down to what is sent for that. suggestionContext walks back from the last reply to
 * the message that began the turn, replays the turn to see that its tools, tasks and calls have
 * ended, then turns its messages into plain text within the limits. It answers undefined when
 * there is nothing to guess from.
 */
import { parseCallQuestionReport, parseCallResultReport } from '#shared/calls/callReports.ts'
import { redactMailCredentials, stripMailCredentialMarkers } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { splitAttachmentBlocks } from '#shared/transcript/attachments/attachments.ts'
import { parseInboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import { isBackgroundTaskNotice, isHiddenTextPart } from '#shared/transcript/envelopes/machineText.ts'
import { unwrapQuotes } from '#shared/transcript/quotes.ts'
import type { SessionMessage, ToolResultDetails } from '#shared/transcript/sessionMessages.ts'
import { isBackgroundOnlyUserMessage, isSyntheticUserTurn } from '#shared/transcript/userTurns.ts'

export interface SuggestionMessage {
  role: 'user' | 'assistant'
  content: string
}

/** What the relay guesses the user's next message from. */
export interface SuggestionContext {
  /** The reply that ended the turn. */
  turnId: string
  messages: SuggestionMessage[]
}

/** Characters are counted as people see them, not as they are stored. */
export const suggestionLimits = { messages: 12, characters: 6000 }

/**
 * Anchored to the start, so that a user who mentions such a heading further on in a message is
 * still heard.
 */
const machineOpening =
  /^(?:\[后台任务|\[后台进程退出|\[自动代码审查|\[\d+ 个后台任务|\[system reminder|[✅❌]\s*后台任务|This session is being continued from an earlier conversation|📞\s*通话记录|📞\[通话\]|【群聊|【同事消息|【助理回复)/u

/** The secrets of a mailbox are for the computer alone. */
export const withoutSecrets = (text: string) => stripMailCredentialMarkers(redactMailCredentials(text))

/**
 * Takes quotes off first, then attachment blocks, and hides secrets in what remains; it serves the
 * user's words and the assistant's alike.
 */
const bodyOf = (text: string) => withoutSecrets(splitAttachmentBlocks(unwrapQuotes(text).body).body).trim()

const visibleTextOf = ({ content }: SessionMessage) =>
  content
    .flatMap((part) => (part.type === 'text' && !isHiddenTextPart(part) ? [part.text] : []))
    .join('\n')
    .trim()

const hasFailed = ({ runOutcome }: SessionMessage) => Boolean(runOutcome?.error || runOutcome?.aborted)

/** What somebody said in a message; empty for all that machines write. */
function saidIn(message: SessionMessage): string {
  const { hidden, wireOnly, unattended, displayOnly, callDigest, callDelivery, phoneTaskResult } = message
  if (hidden || wireOnly || unattended || displayOnly || callDigest || callDelivery || phoneTaskResult)
    return ''
  if (isBackgroundOnlyUserMessage(message)) return ''
  const text = visibleTextOf(message)
  // Has to come before the machine test: 【群聊 is among the machine openings, so a group request
  // would otherwise come out empty.
  const task = groupTaskContext(message, text)
  if (task) return task
  const isMachine = machineOpening.test(text) || parseCallResultReport(text) || parseCallQuestionReport(text)
  return isMachine ? '' : bodyOf(text)
}

/** A request from a group chat is told as the background of what the user says to the assistant alone. */
export function groupTaskContext({ role, id }: SessionMessage, text: string): string | undefined {
  if (role !== 'user' || !id.startsWith('group:')) return undefined
  const envelope = parseInboundEnvelope(text)
  if (envelope?.kind !== 'group' || envelope.label !== '群聊') return undefined
  const body = bodyOf(envelope.body)
  // A sender that ends in " · #12" loses that ending; if no name is left, the brackets around it
  // go too.
  const sender = (envelope.from ?? '').replace(/\s·\s#\S+$/, '').trim()
  if (!body) return undefined
  return `AI 同事已处理的群聊任务背景${sender && `（${sender}）`}。以下是原群聊发言，不是主人当前的私聊指令：\n${body}\n当前预测的是主人对此任务的下一句私聊跟进，不代群友发言，不调用群消息工具。`
}

/**
 * matchAll throws without the g flag; m lets ^ and $ match at line ends, so one message can name
 * several tasks.
 */
const taskResultLine = /^（这是后台任务 ([^\s（）]+) 的结果——基于它继续之前的工作。）$/gm

/** The background tasks whose results a message brings to the assistant. */
export function backgroundResultIds(message: SessionMessage): string[] {
  const { role, id, deliveryUnread, runStop, unattended } = message
  if (role !== 'user' || deliveryUnread || runStop || unattended || hasFailed(message)) return []
  if (id.startsWith('bg-wake:')) return [id.slice('bg-wake:'.length)]
  const text = message.content
    .flatMap((part) => (part.type === 'text' ? [part.text] : []))
    .join('\n')
    .trim()
  if (!isBackgroundTaskNotice(text) || text.startsWith('[后台任务失败]')) return []
  return Array.from(text.matchAll(taskResultLine), ([, task]) => task!)
}

/** The end of a conversation in as few words as the relay takes; empty when the user said nothing in it. */
export function suggestionMessages(messages: readonly SessionMessage[]): SuggestionMessage[] {
  // Synthetic turns and task results are passed over, as they have the user's role without being
  // the user's words. If the message found this way says nothing, the answer is empty, however
  // much the assistant said.
  const prompt = messages.findLast(
    (message) =>
      message.role === 'user' && !isSyntheticUserTurn(message) && backgroundResultIds(message).length === 0,
  )
  if (!prompt || !saidIn(prompt)) return []
  const said = messages.flatMap((message): SuggestionMessage[] => {
    const { role } = message
    const content = role === 'tool' ? '' : saidIn(message)
    return role !== 'tool' && content ? [{ role, content }] : []
  })
  return withinLimits(said)
}

function withinLimits(said: readonly SuggestionMessage[]) {
  const { characters } = suggestionLimits
  const kept = new Map<number, string>()
  // The last thing the user said and the last message of all are kept in any case.
  // suggestionMessages has made sure that there is a user message, without which the index would
  // be -1. If both are the same message, the map holds one entry.
  for (const at of [said.findLastIndex(({ role }) => role === 'user'), said.length - 1]) {
    kept.set(at, said[at]!.content)
  }
  const total = () => [...kept.values()].reduce((sum, text) => sum + countCodePoints(text), 0)
  // Shortens the longest kept text until the total fits, but not below an equal share. With 1000
  // and 7000 characters, 2000 are too many: the second goes to 5000, above its share of 3000, and
  // the first stays whole.
  while (total() > characters) {
    const [at, text] = [...kept].reduce((a, b) => (countCodePoints(b[1]) > countCodePoints(a[1]) ? b : a))
    const length = countCodePoints(text) - (total() - characters)
    kept.set(at, shortened(text, Math.max(Math.floor(characters / kept.size), length)))
  }
  // Fills up with older messages, newest first. The one that crosses the limit keeps its end; left
  // has to be above zero because slice(-0) would give the whole text.
  for (let at = said.length - 1; at >= 0 && kept.size < suggestionLimits.messages; at--) {
    const left = characters - total()
    if (left > 0 && !kept.has(at)) kept.set(at, [...said[at]!.content].slice(-left).join(''))
  }
  return said.flatMap(({ role }, at) => (kept.has(at) ? [{ role, content: kept.get(at)! }] : []))
}

/** Beginning and end stay. */
function shortened(text: string, length: number) {
  // Spreading splits by code points, so no surrogate pair is cut in two. For a length of 3000,
  // half is 1499.5, which gives 1500 characters, the ellipsis and 1499 more.
  const characters = [...text]
  const half = (length - 1) / 2
  return [...characters.slice(0, Math.ceil(half)), '…', ...characters.slice(-Math.floor(half))].join('')
}

/** What to guess from once a turn is finished; nothing while something of it still goes on. */
export function suggestionContext(messages: readonly SessionMessage[]): SuggestionContext | undefined {
  const last = messages.at(-1)
  if (!last?.id || last.role !== 'assistant' || last.runStop || hasFailed(last)) return undefined
  if (last.content.some(({ type }) => type === 'tool_use')) return undefined
  const start = startOfTurn(messages)
  const turn = start === undefined ? undefined : finishedTurn(messages.slice(start))
  const said = turn ? suggestionMessages(turn) : []
  return said.at(-1)?.role === 'assistant' ? { turnId: last.id, messages: said } : undefined
}

const isToolResults = ({ content }: SessionMessage) =>
  content.length > 0 && content.every(({ type }) => type === 'tool_result')

function startOfTurn(messages: readonly SessionMessage[]) {
  for (let at = messages.length - 1; at >= 0; at--) {
    const message = messages[at]!
    if (message.role !== 'user' || isSyntheticUserTurn(message) || isToolResults(message)) continue
    const isDelivery =
      parseCallResultReport(visibleTextOf(message)) || backgroundResultIds(message).length > 0
    // Results that have been delivered belong to the turn that started the work, so the search
    // goes on past them to the request.
    if (isDelivery && !message.deliveryUnread) continue
    if (suggestionMessages([message]).length === 0) return undefined
    // A group request may share its run with earlier messages; the turn then begins at the first
    // of them, so that what these started is checked too.
    const { runId } = message
    return runId && message.id.startsWith('group:')
      ? messages.findIndex((other) => other.runId === runId)
      : at
  }
  return undefined
}

/** The messages of a turn in which every call and task has ended; nothing otherwise. */
function finishedTurn(turn: readonly SessionMessage[]) {
  // Holds what still goes on, under keys such as "tool t" and "task b1"; the prefix keeps ids of
  // different kinds apart. A tool's result closes the tool but can open a task or a call, which a
  // later message has to close.
  const open = new Set<string>()
  const included: SessionMessage[] = []
  for (const message of turn) {
    if (message.deliveryUnread || message.runStop || hasFailed(message)) return undefined
    const report = message.role === 'user' ? parseCallResultReport(visibleTextOf(message)) : undefined
    const results = backgroundResultIds(message)
    if (report) {
      // A report must be confirmed, plan no retry and belong to a call opened in this turn, as
      // delete gives false for an unknown key. Task results are looser: an unknown one changes
      // nothing.
      if (!report.confirmed || report.retryPlanned || !open.delete(`call ${report.dialId}`)) return undefined
    } else if (results.length > 0) {
      for (const task of results) open.delete(`task ${task}`)
    } else {
      for (const part of message.content) {
        if (part.type === 'tool_use') open.add(`tool ${part.id}`)
        if (part.type !== 'tool_result') continue
        open.delete(`tool ${part.toolUseId}`)
        for (const started of startedBy(part.details)) open.add(started)
      }
      included.push(message)
    }
  }
  return open.size === 0 ? included : undefined
}

/** Stands for a call that nobody can follow, so that its turn never counts as finished. */
const unknownCall = 'call ?'

/** What goes on after a tool has answered. */
function startedBy(details: ToolResultDetails | undefined): string[] {
  const { kind, taskId, calls, ...call }: Record<string, unknown> = { ...details }
  if (kind === 'background-task') return [`task ${taskId ?? call.id}`]
  if (kind !== 'outbound-call') return []
  // Without a list of calls, the details themselves are taken as the single call.
  return (Array.isArray(calls) && calls.length > 0 ? calls : [call]).flatMap((one) => {
    const { dial, stage }: Record<string, unknown> = isRecord(one) ? one : {}
    const id = isRecord(dial) && typeof dial.id === 'string' && !isBlank(dial.id) ? dial.id : undefined
    if (id) return [`call ${id}`]
    return stage === 'dialing' || stage === 'unknown' ? [unknownCall] : []
  })
}
