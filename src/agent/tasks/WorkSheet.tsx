/*
 * Shows the tasks, services and monitors of one computer, for a single conversation or for all of
 * them. The lists come from the AssistantWork store, which is refreshed by polling; the sheet
 * itself keeps only the scope and which cards are unfolded. Active tasks and finished ones are
 * drawn by the same cardsOf and share one set of toggles, so a card that was unfolded while
 * running is still unfolded once its task moves to the finished group.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import type { AssistantWork } from './AssistantWork.ts'
import { BackgroundTaskCard } from './BackgroundTaskCard.tsx'
import { EndAction } from './EndAction.tsx'
import { MonitorList, Services } from './Programs.tsx'
import { type ListedTask, splitByOwner } from './readWork.ts'
import { useToggles } from './useToggles.ts'
import { WorkPart } from './WorkPart.tsx'
import styles from './work.module.css'
import { taskStatusLabels } from './workTexts.ts'

const refreshMs = 5000

/** Of this conversation, or of the whole computer. */
export type WorkScope = 'chat' | 'all'

interface Props {
  work: AssistantWork
  initialScope: WorkScope
  close: Close
}

/**
 * The order counts: it sorts both the cards and the numbers in the note, so a running task stands
 * above a queued one that was listed before it.
 */
const activeStatuses: readonly ListedTask['status'][] = ['running', 'cancelling', 'queued']

/** What the computer does beside its conversations, to be followed and stopped. */
export function WorkSheet({ work, initialScope, close }: Props) {
  const tr = useTr()
  const [scope, setScope] = useState(initialScope)
  const { place } = work
  const all = useStore(work, ({ tasks }) => tasks)
  const hasServices = useStore(work, ({ services }) => services.some(({ alive }) => alive))
  const isAway = useStore(work, (view) => view.isAway)
  const ofAll = scope === 'all'
  // Tasks without a known owner are not in mine, so they show up only under the scope of all.
  const { mine } = splitByOwner(all, place)
  const shown = ofAll ? all : mine
  const active = activeStatuses.flatMap((status) => shown.filter((task) => task.status === status))
  // Unfinished tasks that the scope of this conversation hides, those without an owner included.
  // The check by identity works because splitByOwner hands back the same row objects.
  const elsewhere = all.filter((task) => !isTaskFinished(task) && !mine.includes(task)).length
  // Read on the first render only: a single active task starts unfolded, while two or none start
  // folded. Tasks that arrive later don't unfold by themselves.
  const toggles = useToggles(() => (active.length === 1 ? [active[0]!.id] : []))
  // The flag is true only while something with a running time may be on show; with the computer
  // away, its times would grow without anybody knowing whether they still hold.
  const now = useNow(1000, !isAway && (hasServices || active.length > 0))
  // The method is handed over without its object, so refresh must not rely on being called as
  // work.refresh().
  useVisiblePolling(work.refresh, refreshMs)

  const showAll = () => setScope('all')
  // Limits the clearing to this conversation; undefined stands for the whole computer.
  const owner = ofAll ? undefined : { sessionId: place.sessionId, world: place.world }
  const tell = (error: unknown) => showToast(tr(errorMessage(error)))
  const cardsOf = (tasks: readonly ListedTask[]) => (
    <ul className={styles.list}>
      {tasks.map((task) => (
        <BackgroundTaskCard key={task.id} work={work} row={task} now={now} {...toggles.of(task.id)} />
      ))}
    </ul>
  )
  // Statuses with no task are left out: two running and one queued give two entries, joined in the
  // note by a dot.
  const counts = activeStatuses.flatMap((status) => {
    const count = active.filter((task) => task.status === status).length
    return count > 0 ? `${tr(taskStatusLabels[status])} ${count}` : []
  })
  return (
    <Sheet title={tr('后台任务')} close={close} tall>
      <div className={styles.sheet}>
        <Segments
          label={tr('后台任务')}
          value={scope}
          onChange={setScope}
          options={[
            { value: 'chat', label: tr('本会话') },
            { value: 'all', label: elsewhere && !ofAll ? `${tr('全部')} · ${elsewhere}` : tr('全部') },
          ]}
        />
        {isAway && <Notice tone="warning">{tr('电脑已离线，重新连接后会补回最新状态。')}</Notice>}
        <WorkPart title={`${tr('进行中')} · ${active.length}`} note={counts.join(' · ')}>
          {active.length > 0 ? cardsOf(active) : <p className={styles.none}>{tr('当前没有后台任务')}</p>}
        </WorkPart>
        <Services
          work={work}
          ofAll={ofAll}
          now={now}
          onShowAll={showAll}
          onClear={() => void work.clearServices(owner).catch(tell)}
        />
        <MonitorList work={work} ofAll={ofAll} onShowAll={showAll} />
        <Finished
          work={work}
          tasks={shown.filter(isTaskFinished)}
          opened={toggles.opened}
          cardsOf={cardsOf}
          onClear={() => void work.clearTasks(owner).catch(tell)}
        />
      </div>
    </Sheet>
  )
}

interface FinishedProps {
  work: AssistantWork
  tasks: readonly ListedTask[]
  opened: ReadonlySet<string>
  cardsOf: (tasks: readonly ListedTask[]) => React.ReactNode
  onClear: () => void
}

/** Newest first; they stay in sight when somebody reads one of them as it ends. */
function Finished({ work, tasks, opened, cardsOf, onClear }: FinishedProps) {
  const tr = useTr()
  // Set by taps alone; a group that opened by itself leaves it false.
  const [isWanted, setIsWanted] = useState(false)
  /** Were unfolded at the last tap, which counts more. */
  const [before, setBefore] = useState<ReadonlySet<string>>(new Set())
  // Say task t is unfolded when it ends: it is in opened but not in before, so the group opens. A
  // tap then sets isWanted to false and puts t into before, which folds the group although t is
  // still unfolded. If another unfolded task ends later, it isn't in before, and the group opens
  // again.
  const isOpen = isWanted || tasks.some(({ id }) => opened.has(id) && !before.has(id))
  // Has to come after the hooks, which React needs to run in the same order on each render.
  if (tasks.length === 0) return null
  return (
    <WorkPart
      title={
        <button
          type="button"
          className={styles.fold}
          aria-expanded={isOpen}
          onClick={() => {
            setIsWanted(!isOpen)
            setBefore(opened)
          }}
        >
          <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
          {tr('已结束')} · {tasks.length}
        </button>
      }
      action={
        <EndAction work={work}>
          <Button kind="text" size="small" onClick={onClear}>
            {tr('清空')}
          </Button>
        </EndAction>
      }
    >
      {isOpen && cardsOf([...tasks].sort((a, b) => (b.finishedAt ?? 0) - (a.finishedAt ?? 0)))}
    </WorkPart>
  )
}
