/*
 * Draws up to two chips, one counting unfinished tasks and one for services and monitors, and
 * opens the sheet with the full lists. A single AssistantWork, kept for the life of the panel,
 * feeds both the chips and the sheet. Both chips are hidden while the computer is away. Each picks
 * the scope the sheet starts with: the conversation if it has something of its own, otherwise the
 * whole computer.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { AssistantWork, type WorkController, type WorkPlace } from './AssistantWork.ts'
import { splitByOwner } from './readWork.ts'
import { type WorkScope, WorkSheet } from './WorkSheet.tsx'

interface Props {
  ctl: WorkController
  /** The conversation, which stays the same. */
  place: WorkPlace
  /** The assistant works in it. */
  runActive: boolean
}

/** Chips that tell what goes on beside the conversation, and lead to it. */
export function BackgroundTasksPanel({ ctl, place, runActive }: Props) {
  const tr = useTr()
  const [work] = useState(() => new AssistantWork(ctl, place))
  const reading = useOver<WorkScope>()
  const { tasks, services, monitors, isUnreadable, isUnanswered, isAway } = useStore(work)
  useRetries(isUnanswered, work.refresh)
  // Programs that a run has left behind are known once it is over.
  useEffect(() => {
    // Runs on mount too, when no run is active, and again each time one ends.
    if (!runActive) void work.refreshServices()
  }, [work, runActive])

  const active = splitByOwner(
    tasks.filter((task) => !isTaskFinished(task)),
    place,
  )
  const elsewhere = active.others.length + active.unowned.length
  // The conversation's own tasks take precedence and the two counts are never added: with 2 of its
  // own and 3 elsewhere the chip says 2, with none of its own it says 3.
  const shownTasks = active.mine.length || elsewhere
  const alive = services.filter((service) => service.alive).length
  // An unreadable list gives the bare label, since a count would be out of date. With 0 alive the
  // entry is false and filtered out, so the chip goes when there are no monitors either.
  const programs = [
    isUnreadable ? tr('常驻服务') : alive > 0 && `${tr('服务')} ${alive}`,
    monitors.length > 0 && fillPlaceholders(tr('监听中 {n}'), { n: monitors.length }),
  ].filter(Boolean)
  const hasOwn = splitByOwner([...services, ...monitors], place).mine.length > 0
  return (
    <>
      {shownTasks > 0 && !isAway && (
        <Chip
          icon="clock"
          aria-haspopup="dialog"
          title={tr(active.mine.length ? '查看后台任务进度' : '查看其他会话的后台任务')}
          onClick={() => reading.open(active.mine.length ? 'chat' : 'all')}
        >
          {tr('任务')} {shownTasks}
        </Chip>
      )}
      {programs.length > 0 && !isAway && (
        <Chip
          icon="server"
          aria-haspopup="dialog"
          title={tr('查看常驻服务')}
          onClick={() => reading.open(hasOwn ? 'chat' : 'all')}
        >
          {programs.join(' · ')}
        </Chip>
      )}
      <Opened over={reading}>
        {(scope, close) => <WorkSheet work={work} initialScope={scope} close={close} />}
      </Opened>
    </>
  )
}
