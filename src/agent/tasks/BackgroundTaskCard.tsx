/*
 * Shows one background task as an item that opens to its failure reasons and logs. The row from
 * the list decides sign, line, progress and whether it can be cancelled, while the logs come from
 * details that the card asks the shared AssistantWork to load once opened. Those arrive through
 * the store, so the card draws again by itself.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import type { AssistantWork } from './AssistantWork.ts'
import { EndAction } from './EndAction.tsx'
import type { ListedTask } from './readWork.ts'
import { TaskFailureReasons } from './TaskFailureReasons.tsx'
import { TaskMembersView, TaskProgressBar } from './TaskMembersView.tsx'
import { WorkItem } from './WorkItem.tsx'
import { taskLine } from './workTexts.ts'

interface Props {
  work: AssistantWork
  /** As the list has it, without its logs. */
  row: ListedTask
  now: number
  isOpen: boolean
  onToggle: () => void
}

/**
 * A status without an entry, such as cancelling, gets a spinner instead of an icon.
 */
const signs: Partial<Record<ListedTask['status'], IconName>> = {
  queued: 'clock',
  done: 'check',
  error: 'warn',
  cancelled: 'ban',
}

export function BackgroundTaskCard({ work, row, now, isOpen, onToggle }: Props) {
  const tr = useTr()
  const { id, status } = row
  const details = useStore(work, ({ details }) => details.get(id))
  // The newer of the two knows best how the task stands, but only the details have all logs.
  const task = details
    ? { ...row, members: details.members ?? row.members, log: details.log || row.log }
    : row
  const isActive = !isTaskFinished(row)
  // Details are final only when they were read after the end. If the row says done but the details
  // still say running, they miss the last of the log and are loaded once more.
  const isKnown = details !== undefined && !isActive && isTaskFinished(details)
  // While the card is open, each new row object asks again until the details are final. A failed
  // load is swallowed by loadDetails and leaves the old details in place.
  useEffect(() => {
    if (isOpen && !isKnown) void work.loadDetails(id)
  }, [work, id, isOpen, isKnown, row])
  const [warning, setWarning] = useState<string>()
  const cancel = () => {
    setWarning(undefined)
    // The warning is shown only while the row is active, so it vanishes if the task ends after
    // all.
    work.cancelTask(id).catch(() => setWarning(tr('停止未确认，请刷新后重试')))
  }

  const sign = signs[status]
  return (
    <WorkItem
      sign={sign ? <Icon name={sign} size={16} full /> : <Spinner size={16} />}
      name={row.label}
      line={taskLine(row, now, tr)}
      hint={tr(isOpen ? '收起进度' : '查看进度')}
      isOpen={isOpen}
      onToggle={onToggle}
      warning={isActive ? warning : undefined}
      action={
        isActive && (
          <EndAction work={work}>
            <Button size="small" disabled={status === 'cancelling'} onClick={cancel}>
              {tr(status === 'cancelling' ? '取消中' : '取消')}
            </Button>
          </EndAction>
        )
      }
    >
      {isActive && <TaskProgressBar task={row} now={now} />}
      {isOpen && status === 'error' && (
        <TaskFailureReasons work={work} task={details?.status === 'error' ? details : row} />
      )}
      {isOpen && <TaskMembersView task={task} now={now} />}
    </WorkItem>
  )
}
