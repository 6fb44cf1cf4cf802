import { Store } from '#shared/Store.ts'
import type { WorkbenchResult } from '../records/result.ts'
import { resultsOf } from '../results/Results.ts'
import { homeOf, spacesOf } from '../spaces/Spaces.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'

export type DrawerName = 'tasks' | 'results'
export type TaskTab = 'running' | 'todo' | 'done'

interface NavigationView {
  /** The result that is open. */
  result?: WorkbenchResult
  /** The task that is open. */
  task?: string
  /** The result from which somebody went to its task: Back leads there again. */
  source?: WorkbenchResult
  /** What lies over the stage. */
  drawer?: DrawerName
  /** Which tasks are listed there. */
  tab: TaskTab
  isMembersOpen: boolean
  /** A card that somebody was led to. */
  highlighted?: string
  /** Why something didn't open. */
  error: string
}

const highlightedMs = 1600
const start: NavigationView = {
  result: undefined,
  task: undefined,
  source: undefined,
  drawer: undefined,
  highlighted: undefined,
  tab: 'todo',
  isMembersOpen: false,
  error: '',
}

/** Whether Back has something to close before the workbench itself. */
export const hasSomethingOpen = ({ drawer, isMembersOpen, result, task }: NavigationView) =>
  isMembersOpen || drawer !== undefined || result !== undefined || task !== undefined

/** Where somebody is in a group's workbench, and the way back. */
export class Navigation extends Store<NavigationView> {
  /** What was asked for before the last step opens no more. */
  #steps = 0
  #unlight = () => {}
  /** Grows each time that somebody wants to write down a task. */
  readonly newTaskAsked = new Counter()

  constructor(private readonly workbench: Workbench) {
    super(start)
  }

  /** Another number when somebody has gone elsewhere. */
  get steps() {
    return this.#steps
  }

  protected override whileHeard() {
    const spaces = spacesOf(this.workbench)
    let space = spaces.snapshot().activeId
    const stops = [
      spaces.subscribe(() => {
        const { activeId } = spaces.snapshot()
        if (activeId === space) return
        const isGone = homeOf(this.workbench, space) !== space
        space = activeId
        // What somebody is writing there stays in sight when others delete the space.
        if (!isGone) this.backToLive()
        resultsOf(this.workbench).clearSearch()
      }),
      resultsOf(this.workbench).onDeleted.add((id) => {
        if (this.snapshot().result?.id === id) this.#go({ result: undefined })
        if (this.snapshot().source?.id === id) this.change({ source: undefined })
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Whoever leaves the workbench begins anew the next time. */
  leave = () => {
    this.#unlight()
    this.#go(start)
  }

  openResult = (result: WorkbenchResult) =>
    this.#go({ result, task: undefined, source: undefined, drawer: undefined })

  /** Opens what a task has brought over the task that is open: Back leads there again. */
  openDelivered = (result: WorkbenchResult) => this.#go({ result, drawer: undefined })

  /** Opens a result that no list on screen may have; `space` leads to where it lies. */
  openResultById = async (id: string, { findsSpace = false } = {}) => {
    const step = ++this.#steps
    const results = resultsOf(this.workbench)
    const result =
      results.find(id) ??
      (await results.readNewest(id).then(
        (found) => found ?? workbenchTr('这项成果已删除或不可见'),
        () => workbenchTr('无法打开，请重试。'),
      ))
    if (step !== this.#steps) return
    if (typeof result === 'string') return this.change({ error: result })
    const spaces = spacesOf(this.workbench)
    const { activeId, isUsable } = spaces.snapshot()
    if (findsSpace && isUsable && activeId !== result.workbenchId) spaces.choose(result.workbenchId)
    this.openResult(result)
  }

  openTask = (task: string) => this.#go({ task, result: undefined, source: undefined, drawer: undefined })

  /** Leaves a task if it is the one that is open, for the result that lies over it or from which somebody came. */
  closeTask = (id: string) => {
    const { result, source, task } = this.snapshot()
    if (task === id) this.#go({ task: undefined, result: result ?? source, source: undefined })
  }

  /** To the task that the open result came of, and back. */
  openOriginalTask = (result: WorkbenchResult) => {
    const { sourceTaskId: task } = result
    if (!task) return
    const isBeneath = task === this.snapshot().task
    this.#go({ task, result: undefined, ...(!isBeneath && { source: result }) })
  }

  toggleDrawer = (drawer: DrawerName) =>
    this.#go({ drawer: this.snapshot().drawer === drawer ? undefined : drawer })

  showTasks = () => this.#go({ drawer: 'tasks' })

  newTask = () => {
    this.showTasks()
    this.newTaskAsked.count()
  }

  showTab = (tab: TaskTab) => this.change({ tab })

  showMembers = (isMembersOpen: boolean) => this.change({ isMembersOpen })

  backToLive = () => this.#go({ result: undefined, task: undefined, source: undefined })

  /** Leads to the card on which somebody works. */
  highlight = (card: string) => {
    this.#go({
      result: undefined,
      task: undefined,
      source: undefined,
      drawer: undefined,
      isMembersOpen: false,
    })
    this.#unlight()
    this.change({ highlighted: card })
    const { clock } = this.workbench.surroundings
    this.#unlight = clock.after(highlightedMs, () => this.change({ highlighted: undefined }))
  }

  /** Closes what lies on top; false on the stage itself. */
  goBack = (): boolean => {
    const { drawer, isMembersOpen, result, task } = this.snapshot()
    if (isMembersOpen) this.change({ isMembersOpen: false })
    else if (drawer) this.#go({ drawer: undefined })
    else if (result) this.#go({ result: undefined })
    else if (task) this.closeTask(task)
    else return false
    return true
  }

  #go(changes: Partial<NavigationView>) {
    this.#steps++
    this.change({ ...changes, error: '' })
  }
}

class Counter extends Store<{ times: number }> {
  constructor() {
    super({ times: 0 })
  }

  count = () => this.change({ times: this.snapshot().times + 1 })
}

export const navigationOf = perWorkbench((workbench) => new Navigation(workbench))
