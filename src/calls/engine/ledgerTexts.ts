import type { CallServerFeature } from '#shared/calls/callFeatures.ts'
import { callSummaryMaxChars } from '#shared/calls/taskPrompts.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { CallLedgerEntry } from './callMessages.ts'
import type { CallTaskEntry } from './callTask.ts'
import type { CallTaskProgress } from './callTaskProgress.ts'
import { clipText } from './callText.ts'

const shownEntries = 12

/** The latest tasks, as the speech service is told of them. */
export const callLedgerEntries = (
  entries: readonly CallTaskEntry[],
  progressOf: (task: number) => CallTaskProgress | undefined,
  features: ReadonlySet<CallServerFeature>,
): CallLedgerEntry[] =>
  entries.slice(-shownEntries).map((entry) => {
    const { task, summary, status, delivery, into, about, coveredBy, withdraws, withdrawTold } = entry
    const knowsDelivery = features.has('delivery')
    return {
      task,
      summary: clipText(summary, callSummaryMaxChars),
      status: status === 'withdrawn' && !knowsDelivery ? 'failed' : status,
      ...(status === 'running' && liveFields(entry, progressOf(task))),
      ...(knowsDelivery && definedFields({ delivery, into, about, coveredBy, withdraws, withdrawTold })),
    }
  })

function liveFields({ started }: CallTaskEntry, progress: CallTaskProgress = { steps: 0 }) {
  const { step, note, noteStep, steps, phase } = progress
  return definedFields({
    step: step || undefined,
    note,
    noteStep,
    steps: steps || undefined,
    phase,
    started: started || progress.started ? (true as const) : undefined,
  })
}

/** What the record of a call says of the tasks whose end the caller hasn't heard; nothing when there are none. */
export function unannouncedTasksText(entries: readonly CallTaskEntry[]): string {
  if (!entries.length) return ''
  return ['电话里没来得及播报的事项:', ...entries.map(unannouncedLine)].join('\n')
}

function unannouncedLine(entry: CallTaskEntry) {
  const { task, summary, about, withdraws, withdrawTold } = entry
  const reference = withdraws ? `(撤回 #${withdraws})` : about ? `(关于 #${about})` : ''
  const told = { read: '(撤回的话它已读到)', unread: '(撤回的话已送到,它还没读到)' }
  return `#${task}${reference} ${summary} —— ${stateText(entry)}${withdrawTold ? told[withdrawTold] : ''}`
}

function stateText({ status, started, delivery, step }: CallTaskEntry) {
  if (status === 'withdrawn') return '已撤下,没开始'
  if (!started && (delivery === 'queued' || delivery === 'folded')) {
    return '挂断时还没读到,留在对话里没丢,还没开始办'
  }
  return `挂断时还在办${step ? `(最后一步:${step})` : ''}`
}
