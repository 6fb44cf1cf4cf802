/*
 * Recognises two texts that come with group messages: a request made on the workbench, sent as a
 * header line with one line of JSON below, and a notice that new messages wait. Both parsers are
 * strict about the start of the text and return undefined when anything doesn't fit, so a caller
 * can go on to try other readings.
 */
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

const taskLabel = '来自工作台任务面板'
const commentLabel = '来自工作台成果评论区'

/**
 * The line break belongs to each header, so nothing may follow it on its line. Two headers lead to
 * the same kind and label.
 */
const headers = [
  { header: `【${taskLabel}】\n`, kind: 'group-workbench-task', label: taskLabel },
  { header: `【${commentLabel}】\n`, kind: 'group-result-comment', label: commentLabel },
  { header: '【群成果评论】\n', kind: 'group-result-comment', label: commentLabel },
] as const

/** A request that somebody made on the workbench of a group. */
export interface WorkbenchOrigin {
  kind: 'group'
  label: string
  from: string
  body: string
}

export function parseWorkbenchOrigin(text: string): WorkbenchOrigin | undefined {
  const row = headers.find(({ header }) => text.startsWith(header))
  if (!row) return undefined
  // Only the line right below the header is parsed; later lines are ignored.
  const [json = ''] = text.slice(row.header.length).split('\n', 1)
  const block = parseJson(json)
  if (!isRecord(block) || !isRecord(block.origin) || typeof block.request !== 'string') return undefined
  const { kind, author, viewedRevision } = block.origin
  if (kind !== row.kind) return undefined
  // Anything but a positive whole number is left out of `from` and doesn't reject the request.
  const isRevision = Number.isSafeInteger(viewedRevision) && Number(viewedRevision) > 0
  const revision = kind === 'group-result-comment' && isRevision ? `V${viewedRevision}` : ''
  // Joins only what is there: "小王" with revision 2 gives "小王 · V2", and without either it is
  // empty.
  const from = [typeof author === 'string' ? author.trim() : '', revision].filter(Boolean).join(' · ')
  return { kind: 'group', label: row.label, from, body: block.request }
}

/** Reads a turn that only wakes the assistant for new messages of a group. */
export function parseGroupWake(text: string): { group: string; text: string } | undefined {
  const [line, group] = /^\[群聊「([^\n」]{1,120})」的新消息，等待处理\](?:\n|$)/.exec(text) ?? []
  return line === undefined ? undefined : { group: group!, text: text.slice(line.length).trim() }
}
