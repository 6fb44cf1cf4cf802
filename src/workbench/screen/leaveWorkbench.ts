import { resultEditingOf } from '../results/editing/ResultEditing.ts'
import { resultOpeningOf } from '../results/opening/ResultOpening.ts'
import { resultsOf } from '../results/Results.ts'
import { tasksOf } from '../tasks/Tasks.ts'
import type { Workbench } from '../Workbench.ts'
import { navigationOf } from './Navigation.ts'

/** Nothing that somebody has opened or searched for waits for their next visit. What they have typed does. */
export function leaveWorkbench(workbench: Workbench) {
  navigationOf(workbench).leave()
  resultsOf(workbench).clearSearch()
  tasksOf(workbench).done.clearSearch()
  resultEditingOf(workbench).writing.clear()
  resultOpeningOf(workbench).leave()
  workbench.files.opened.clear()
}
