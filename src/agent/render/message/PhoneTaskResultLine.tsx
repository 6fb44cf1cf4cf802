/*
 * Draws one line for the outcome of a task, its tone taken from the report.
 */
import { useTr } from '#i18n/locale.ts'
import { type TaskReport, taskReportLabel } from '#shared/tasks/taskReports.ts'
import styles from './message.module.css'

/**
 * The first match wins: a completed task with a completionKind is 'accent', not 'success', and an
 * unreported one is 'dim' whatever its status.
 */
const toneOf = ({ status, completionKind, unreported }: TaskReport) =>
  unreported ? 'dim' : completionKind ? 'accent' : status === 'completed' ? 'success' : 'warning'

/** How a task on a phone ended. */
export function PhoneTaskResultLine({ result }: { result: TaskReport }) {
  const tr = useTr()
  return (
    <p className={styles.outcome} data-tone={toneOf(result)}>
      {tr(taskReportLabel(result) ?? '')}
      {result.unreported && result.reason && ` · ${result.reason}`}
    </p>
  )
}
