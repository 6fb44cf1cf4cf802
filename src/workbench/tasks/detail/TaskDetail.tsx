import { useEffect, useRef, useState } from 'react'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { prefersReducedMotion } from '#ui/motion.ts'
import { useStore } from '#ui/useStore.ts'
import { keepOrbAbove } from '../../assistant/orbFloor.ts'
import { useColleagueNews } from '../../discussion/useColleagueNews.ts'
import { useReadingPlace } from '../../discussion/useReadingPlace.ts'
import { useStickyContext } from '../../discussion/useStickyContext.ts'
import { WordsLeft } from '../../discussion/WordsLeft.tsx'
import type { WorkbenchTask } from '../../records/task.ts'
import { nearArea } from '../../results/cards/useNearViewport.ts'
import page from '../../results/detail/ResultDetail.module.css'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { useTask, useTaskDisplay } from '../parts/useTask.ts'
import { tasksOf } from '../Tasks.ts'
import { countSaid, historyBlocks } from './historyBlocks.ts'
import { MissingTask } from './MissingTask.tsx'
import { questionIn, takesNotes } from './noteMode.ts'
import { OpenTask } from './OpenTask.ts'
import { TaskDocument } from './TaskDocument.tsx'
import { TaskHeader } from './TaskHeader.tsx'
import { TaskHistory } from './TaskHistory.tsx'
import { TaskNoteComposer } from './TaskNoteComposer.tsx'
import { useQuestionInSight } from './useQuestionInSight.ts'

interface Props {
  workbench: Workbench
  id: string
  onBack: () => void
}

/** A task with what is said about it, be it in a list or not. */
export function TaskDetail({ workbench, id, onBack }: Props) {
  const tr = useWorkbenchTr()
  const task = useTask(workbench, id)
  const error = useStore(tasksOf(workbench), (view) => view.error)
  if (task) return <KnownTask key={id} workbench={workbench} task={task} error={error} onBack={onBack} />
  return (
    <article className={page.page} aria-label={tr('任务详情')}>
      <PageHeader title={tr('任务详情')} onBack={onBack} />
      <MissingTask key={id} workbench={workbench} id={id} />
    </article>
  )
}

interface KnownProps extends Omit<Props, 'id'> {
  task: WorkbenchTask
  /** Why something that the user has done didn't succeed. */
  error: string
}

function KnownTask({ workbench, task, error, onBack }: KnownProps) {
  const tr = useWorkbenchTr()
  const { id } = task
  const [open] = useState(() => new OpenTask(workbench, id))
  const area = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const talk = useRef<HTMLElement>(null)
  const { mark } = useStore(open)
  const replies = useStore(open.discussion.list, ({ rows }) => rows)
  const isRead = useStore(open.discussion.list, ({ isLoaded }) => isLoaded)
  const isSearching = useStore(open.search, ({ isOpen }) => isOpen)
  const isAnswering = useStore(open.note, ({ isOpen }) => isOpen)
  const display = useTaskDisplay(workbench, task)
  useEffect(open.follow, [open])
  const { docPassed, scrolled } = useStickyContext(area, body, `${id}:${isSearching ? 1 : 0}`)
  useReadingPlace(area, open.discussion.list, mark)
  useColleagueNews(workbench, replies, isRead)
  useQuestionInSight(area, isAnswering ? questionIn(task, replies)?.id : undefined)

  const blocks = historyBlocks(task, replies)
  const count = countSaid(blocks)
  const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
  const toTop = () => area.current?.scrollTo({ top: 0, behavior })
  const toDiscussion = () => talk.current?.scrollIntoView({ block: 'start', behavior })
  const { liveAiSavers } = display
  return (
    <article
      className={page.page}
      aria-label={tr('任务详情')}
      data-card-id={`task:${id}`}
      data-live-savers={liveAiSavers.join() || undefined}
      data-scrolled={scrolled || undefined}
    >
      <section ref={area} className={page.area} {...nearArea(160)}>
        <TaskHeader
          open={open}
          task={task}
          display={display}
          count={count}
          docPassed={docPassed}
          onBack={onBack}
          onTop={toTop}
          onDiscussion={toDiscussion}
        />
        <div className={page.content}>
          <TaskDocument
            ref={body}
            workbench={workbench}
            task={task}
            display={display}
            count={count}
            onDiscussion={toDiscussion}
          />
          <TaskHistory ref={talk} open={open} task={task} blocks={blocks} />
        </div>
      </section>
      <footer ref={keepOrbAbove} className={page.dock}>
        {error && (
          <p role="alert" className={page.trouble}>
            <span>{error}</span>
          </p>
        )}
        {takesNotes(task) ? (
          <TaskNoteComposer workbench={workbench} task={task} note={open.note} />
        ) : (
          <WordsLeft workbench={workbench} id={id} />
        )}
      </footer>
    </article>
  )
}
