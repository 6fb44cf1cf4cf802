import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'

/** Where a request that reaches a colleague's session was made: first of all on a task. */
const workbenchOriginPrefixes = [/^【来自工作台任务面板】/, /^【来自工作台成果评论区】/, /^【群成果评论】/]

/** A request that was cut off is no JSON any more, but may still hold its words. */
const quotedRequest = /"(?:request|title)"\s*:\s*"((?:[^"\\]|\\.)*)"/

function requestIn(line: string) {
  const block = parseJson(line)
  if (isRecord(block)) {
    const said = [block.request, block.title].find((text) => typeof text === 'string')
    return String(said ?? '')
  }
  const [, quoted = ''] = quotedRequest.exec(line) ?? []
  return quoted.replaceAll('\\n', ' ').replaceAll('\\"', '"')
}

/** What a colleague was told, without the frame in which the workbench sends it. */
export function describeDispatchedInstruction(text: string, tr: WorkbenchTranslate) {
  const told = text.trim()
  const origin = workbenchOriginPrefixes.findIndex((prefix) => prefix.test(told))
  if (origin < 0) return told
  const isTask = origin === 0
  const rest = told.slice(told.indexOf('】') + 1).trim()
  const [line = ''] = rest.split('\n', 1)
  if (rest && !line.startsWith('{')) return rest
  const request = requestIn(line).trim()
  if (!request) return tr(isTask ? '工作台任务指令已派发' : '讨论区协作指令已派发')
  return `${tr(isTask ? '任务指令：' : '评论指令：')}${request}`
}
