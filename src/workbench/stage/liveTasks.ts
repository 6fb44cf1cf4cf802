import { Store } from '#shared/Store.ts'
import type { SaverKey } from '../records/fields.ts'
import type { WorkbenchTask } from '../records/task.ts'
import { perWorkbench } from '../Workbench.ts'

/** A task on which somebody works. */
export interface LiveTaskEntry {
  task: WorkbenchTask
  liveSavers: readonly SaverKey[]
  /** The work came of the task's discussion, not of its assignment. */
  fromComment: boolean
}

interface LiveTasksView {
  openCount: number
  liveTasks: readonly LiveTaskEntry[]
}

class LiveTasks extends Store<LiveTasksView> {
  constructor() {
    super({ openCount: 0, liveTasks: [] })
  }

  tell = (view: Partial<LiveTasksView>) => this.change(view)
}

/** What the stage and its dock show of the open space's tasks. */
export const liveTasksOf = perWorkbench(() => new LiveTasks())
