import { parseJson } from '../json.ts'
import { isRecord } from '../records.ts'

const callTaskHeading = '# 本次电话任务'
const callSnippetsHeading = '# 本次通话的最近片段（背景数据，可能截断）'

/** The longest step of a task that is told to the caller. */
export const callStepMaxChars = 60
/** The longest summary in the list of a call's tasks. */
export const callSummaryMaxChars = 80
/** Opens the line that tells the voice model how far a task has got. */
export const callProgressPrefix = '在办进度'

/** Names a task of the call, and the earlier one that it concerns or takes back. */
export interface CallTaskHeader {
  task: number
  about?: number
  withdraws?: number
}

/** What was said in the call lately. */
export interface CallSnippet {
  role: 'user' | 'assistant'
  text: string
  truncated?: true
}

export interface CallTaskPrompt {
  question: string
  snippets: CallSnippet[]
  header?: CallTaskHeader
}

const isTaskNumber = (value: number) => Number.isInteger(value) && value >= 1 && value <= 99_999

function headerLine({ task, about, withdraws }: CallTaskHeader): string | undefined {
  const other = withdraws ?? about
  if (!isTaskNumber(task) || (other !== undefined && !isTaskNumber(other))) return undefined
  const concern = other === undefined ? '' : ` · ${withdraws === undefined ? '关于' : '撤回'} #${other}`
  return `编号 #${task}${concern}`
}

function parseHeaderLine(line: string | undefined): CallTaskHeader | undefined {
  const match = /^编号 #([1-9]\d{0,4})(?: · (关于|撤回) #([1-9]\d{0,4}))?$/.exec(line ?? '')
  if (!match) return undefined
  const [task, other] = [Number(match[1]), Number(match[3])]
  if (!match[2]) return { task }
  return match[2] === '关于' ? { task, about: other } : { task, withdraws: other }
}

export function buildCallTaskPrompt({
  header,
  question,
  snippets,
}: {
  header?: CallTaskHeader
  question: string
  snippets: readonly CallSnippet[]
}): string {
  const named = header && headerLine(header)
  return [
    callTaskHeading,
    ...(named ? [named] : []),
    question,
    ...(snippets.length ? ['', callSnippetsHeading, JSON.stringify(snippets)] : []),
  ].join('\n')
}

export function parseCallTaskPrompt(text: string): CallTaskPrompt | undefined {
  if (!text.startsWith(`${callTaskHeading}\n`)) return undefined
  const lines = text.split('\n').slice(1)
  const header = parseHeaderLine(lines[0])
  if (header) lines.shift()
  const headingAt = lines.indexOf(callSnippetsHeading)
  const question = lines
    .slice(0, headingAt < 0 ? undefined : headingAt)
    .join('\n')
    .trim()
  const snippets = headingAt < 0 ? [] : parseSnippets(lines.slice(headingAt + 1))
  return question && snippets ? { question, snippets, ...(header && { header }) } : undefined
}

/** One snippet that can't be read spoils them all. */
function parseSnippets(lines: readonly string[]): CallSnippet[] | undefined {
  const list = parseJson(lines.findLast((line) => line.trim())?.trim() ?? '')
  if (!Array.isArray(list)) return undefined
  const snippets: CallSnippet[] = []
  for (const entry of list) {
    if (!isRecord(entry) || typeof entry.text !== 'string') return undefined
    if (entry.role !== 'user' && entry.role !== 'assistant') return undefined
    const { role, text, truncated } = entry
    snippets.push({ role, text, ...(truncated === true && { truncated }) })
  }
  return snippets
}
