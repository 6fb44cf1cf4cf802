import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { tasksOf } from '../Tasks.ts'
import { taskDisplay } from '../taskDisplay.ts'

/** A task as it is now, be it in a list or not; nothing while nobody knows it. */
export function useTask(workbench: Workbench, id: string) {
  const tasks = tasksOf(workbench)
  const find = () => tasks.find(id)
  const inOpen = useStore(tasks.open, find)
  useStore(tasks.done.list, find)
  useStore(tasks.others, find)
  return inOpen
}

/** How a task stands, redrawn only when something that it depends on changes. */
export function useTaskDisplay(workbench: Workbench, task: WorkbenchTask) {
  const tr = useWorkbenchTr()
  const { id } = task
  const { talk } = tasksOf(workbench)
  const people = peopleOf(workbench)
  const digest = useStore(talk, (view) => view.replyDigests.get(id))
  const pending = useStore(talk, (view) => view.pendingMentions.get(id)?.ids)
  const stage = useStore(people, (view) => view.focus.activeResultMap.get(id))
  const members = useStore(people, (view) => view.members)
  const activity = { ...(digest && { digest }), ...(pending && { pending }), ...(stage && { stage }) }
  return taskDisplay(task, activity, members, tr)
}
