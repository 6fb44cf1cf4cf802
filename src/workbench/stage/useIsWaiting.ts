/*
 * Keeps the stage from saying that nobody works until people, results and open tasks have all been
 * heard from.
 */
import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../people/People.ts'
import { resultsOf } from '../results/Results.ts'
import { tasksOf } from '../tasks/Tasks.ts'
import type { Workbench } from '../Workbench.ts'

/** Whether it isn't known yet that nobody works on anything. */
export function useIsWaiting(workbench: Workbench): boolean {
  const isWaiting = useStore(peopleOf(workbench), (view) => view.isWaiting)
  const hasResults = useStore(resultsOf(workbench), ({ status }) => status !== 'initial')
  // An error ends the waiting too, or a failed first load would look like one still going on.
  const hasTasks = useStore(tasksOf(workbench).open, ({ error, isLoaded }) => isLoaded || error !== '')
  return isWaiting || !hasResults || !hasTasks
}
