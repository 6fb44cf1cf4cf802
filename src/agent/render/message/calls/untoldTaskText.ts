import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'

const heading = '电话里没来得及播报的事项:'
const failed = '(这一步报错)'

const taskLine =
  /^(#\d+)(?:\((撤回|关于) #(\d+)\))? (.*) —— ([^()]{5,40})(?:\(最后一步:(.{1,120}?)\))?(?:\((撤回的话[^()]{1,20})\))?$/

/** A line about what a call left undone, as this app once wrote it; any other line stays as it is. */
export function untoldTaskText(line: string, tr: Translate): string {
  if (line === heading || tr(heading) === heading) return tr(line)
  const [, task, concern, other, summary, state, step, told] = taskLine.exec(line) ?? []
  if (!task || !state) return line
  const about =
    concern && fillPlaceholders(concern === '撤回' ? tr('撤回 #{n}') : tr('关于 #{n}'), { n: other })
  const latest = step && fillPlaceholders(tr('最后一步：{step}'), { step: stepText(step, tr) })
  const notes = [latest, told && tr(told)].filter(Boolean).map((note) => ` (${note})`)
  return `${task}${about ? ` (${about})` : ''} ${summary} — ${tr(state)}${notes.join('')}`
}

/** What is done is the app's words, what with is the computer's. */
function stepText(step: string, tr: Translate): string {
  const [, deed = '', object = ''] = /^([^\s「(]+)(.*)/s.exec(step.replace(failed, '')) ?? []
  const shown = object.replace(/\((?:打开|连做).*|等 \d+ 家$/, '').replace(/^「(.*)」$/, '“$1”')
  return [tr(deed), tr(shown.trim()), step.endsWith(failed) && tr(failed)].filter(Boolean).join(' ')
}
