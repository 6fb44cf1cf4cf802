import type { Translate } from '../text/translate.ts'

const noteText = '…(已截断,共 {count} 字)'
const unsaved = '未保存'
const writeStates = [
  '未写入 / not applied',
  '写入状态需核查，可能有部分改动 / write state uncertain; inspect partial changes',
]

const fullPatch = '完整补丁：'
const noFullPatch = '未生成完整补丁；恢复目录：'
const memberReport = '成员报告：'
const recoveryRoot = '恢复根：'
const unregistered = '无法登记已捕获补丁：'
const notReceived = '补丁接收失败：'

const recordStates = ['完整记录未保存', '完整记录已不在']
const labels = [
  fullPatch,
  noFullPatch,
  recoveryRoot,
  memberReport,
  '任务状态未能保存。结果已保存：',
  '任务状态未能保存。错误全文已保存：',
]
const wholeLines = [
  ...writeStates,
  '任务状态未能保存，未能确认完整结果文件是否保存。',
  '任务状态未能保存。完整结果未能保存',
]

export const truncationNote = (length: number | string) => noteText.replace('{count}', String(length))

const countIn = (line: string) => /^…\(已截断,共 (\d+) 字\)$/.exec(line)?.[1]

export const isTruncationNote = (line: string) => countIn(line) !== undefined

/** Translates the fixed lines that computers write into the error of a task; the rest stays. */
export const translateTaskErrorLines = (text: string, translate: Translate): string =>
  text
    .split('\n')
    .map((line) => translateLine(line, translate))
    .join('\n')

const lineOpening = (line: string) => [notReceived, unregistered].find((opening) => line.startsWith(opening))

function translateLine(line: string, translate: Translate): string {
  let translated = ''
  let rest = line
  for (let opening = lineOpening(rest); opening; opening = lineOpening(rest)) {
    translated += translate(opening)
    rest = rest.slice(opening.length)
  }
  return translated + translateStatement(rest, translate)
}

function translateStatement(line: string, translate: Translate): string {
  const count = countIn(line)
  if (count) return translate(noteText).replace('{count}', count)
  const state = recordStates.find((phrase) => line === phrase || line.startsWith(`${phrase}：`))
  if (state) return translate(state) + line.slice(state.length)
  const receipt = translateReceipt(line, translate)
  if (receipt) return receipt
  const label = labels.find((opening) => line.startsWith(opening))
  if (label) return translate(label) + savedPlace(line.slice(label.length), translate)
  return wholeLines.includes(line) ? translate(line) : line
}

const savedPlace = (place: string, translate: Translate) => (place === unsaved ? translate(place) : place)

/** A line that says where the patch, the report and the recovery root of a team lie. */
function translateReceipt(line: string, translate: Translate): string | undefined {
  const rootAt = line.lastIndexOf(`；${recoveryRoot}`)
  const reportAt = line.lastIndexOf(`；${memberReport}`, rootAt - 1)
  const patch = line.slice(0, Math.max(0, reportAt))
  const label = [noFullPatch, fullPatch].find((opening) => patch.includes(opening))
  const labelAt = label ? patch.lastIndexOf(label) : -1
  if (!label || rootAt < 0 || reportAt < 0) return undefined
  const leading = patch.slice(0, labelAt)
  const patchPlace = patch.slice(labelAt + label.length)
  const report = line.slice(reportAt + memberReport.length + 1, rootAt)
  const root = line.slice(rootAt + recoveryRoot.length + 1)
  const isReceipt =
    (!leading || /\s$/.test(leading)) && ![patchPlace, report, root].some((path) => path.includes('；'))
  if (!isReceipt) return undefined
  return [
    translateWriteState(leading, translate) + translate(label) + savedPlace(patchPlace, translate),
    translate(memberReport) + savedPlace(report, translate),
    translate(recoveryRoot) + root,
  ].join('；')
}

/** The leading text may end by saying whether the patch was applied. */
function translateWriteState(leading: string, translate: Translate): string {
  const state = writeStates.find((phrase) => leading.endsWith(`${phrase}; `))
  return state ? `${leading.slice(0, -state.length - 2)}${translate(state)}; ` : leading
}
