/*
 * Gives a function that finds the finished parts of some tasks and, if there are any, has the user
 * confirm the action. Callers await its boolean and go on only after true.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { taskLegs } from '../taskLegs.ts'

/** Asks before an action takes away what somebody has finished of these tasks; a yes where there is nothing. */
export function useFinishedQuestion(workbench: Workbench) {
  const tr = useWorkbenchTr()
  const confirm = useConfirm()
  const members = useStore(peopleOf(workbench), (view) => view.members)
  return async (tasks: readonly WorkbenchTask[], action: string): Promise<boolean> => {
    const finished = tasks.flatMap(taskLegs).filter(({ done }) => done)
    // Nothing would be lost, so no dialog appears.
    if (finished.length === 0) return true
    // Whoever has left the group gets a general name. The `Set` below names a person once, also
    // with finished parts in several tasks.
    const names = finished.map(({ assignee }) => findRosterMember(members, assignee)?.name ?? tr('原群成员'))
    const message = fillPlaceholders(tr('已经完成的部分也会一起删除：{names}'), {
      names: [...new Set(names)].join(' · '),
    })
    return confirm({ title: `${action}？`, message, confirmText: action, danger: true })
  }
}
