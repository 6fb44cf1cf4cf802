/*
 * Draws a button for each delivered result and opens the result when it is pressed. A result that
 * is already known opens at once; otherwise its newest version is read while the button shows a
 * spinner. What comes back is either the result or a text that tells the problem, shown below its
 * button. Two checks after the wait keep a late answer from disturbing a newer press or a user who
 * has moved on.
 */
import { useRef, useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { TaskDeliverable, WorkbenchTask } from '../../records/task.ts'
import { resultsOf } from '../../results/Results.ts'
import { resultKindIcons, resultKindNames } from '../../results/resultContent.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import styles from './DeliveredResults.module.css'

interface Props {
  workbench: Workbench
  task: Pick<WorkbenchTask, 'deliverables'>
}

/** What a task has brought, to be opened. */
export function DeliveredResults({ workbench, task: { deliverables } }: Props) {
  const tr = useWorkbenchTr()
  // Without `problem` the result is being read; with it, reading has failed. There is one such
  // state for the whole group, so pressing another result takes an earlier message away.
  const [opening, setOpening] = useState<{ id: string; problem?: string }>()
  /** Only the last press counts. */
  const presses = useRef(0)
  if (deliverables.length === 0) return null
  const open = async (id: string) => {
    const press = ++presses.current
    setOpening({ id })
    const navigation = navigationOf(workbench)
    // Taken before the wait, to be compared with the steps after it.
    const { steps } = navigation
    const results = resultsOf(workbench)
    const result =
      results.find(id) ??
      (await results.readNewest(id).then(
        (found) => found ?? tr('这项成果已删除或不可见'),
        () => tr('暂时无法查看该成果，可点击成果重试。'),
      ))
    // If r1 is pressed and then r2, the counter stands at 2 when r1's answer comes with press 1,
    // and that answer is dropped.
    if (press !== presses.current) return
    if (typeof result === 'string') return setOpening({ id, problem: result })
    setOpening(undefined)
    // Whoever has gone elsewhere meanwhile stays there.
    if (navigation.steps === steps) navigation.openDelivered(result)
  }
  // Kind `file` and title 报价 give 文件 · 报价. A missing kind or empty title is left out, and with
  // neither the general word stands.
  const label = ({ kind, title }: TaskDeliverable) =>
    [kind && tr(resultKindNames[kind]), redactUrls(title).trim()].filter(Boolean).join(' · ') || tr('成果')
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form field stands in it
    <div role="group" aria-label={tr('已交付成果')} className={styles.results}>
      {deliverables.map((result) => {
        // The fallback kind only picks the icon; the label gets the record as it is and names no
        // kind.
        const { kind = 'file', resultId } = result
        const isAsked = opening?.id === resultId
        const isBusy = isAsked && !opening.problem
        return (
          <div key={resultId}>
            <button
              type="button"
              className={styles.result}
              aria-busy={isBusy || undefined}
              onClick={() => void open(resultId)}
            >
              <Icon name={resultKindIcons[kind]} size={16} full />
              <span>{label(result)}</span>
              {isBusy ? <Spinner size={14} /> : <Icon name="chevronRight" size={16} />}
            </button>
            {isAsked && opening.problem && (
              <p role="alert" className={styles.trouble}>
                {opening.problem}
              </p>
            )}
          </div>
        )
      })}
    </div>
  )
}
