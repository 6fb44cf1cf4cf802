import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Over } from '#ui/layers/Over.tsx'
import { keptNotesOf } from '../discussion/KeptNotes.ts'
import { mayReach } from '../discussion/mayReach.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { peopleOf } from '../people/People.ts'
import { batchAssignMax, type WorkbenchTask } from '../records/task.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { tasksOf } from './Tasks.ts'
import type { TaskOrder } from './TaskWriting.ts'
import { isBatchable, taskLegs } from './taskLegs.ts'

interface View {
  isOn: boolean
  /** In the order in which they were chosen. */
  selected: readonly string[]
  colleague: string
}

type BatchOrder = Extract<TaskOrder, { op: 'batch_assign' }>

const nothing: View = { isOn: false, selected: [], colleague: '' }

/** By which `keptNotesOf` has what the colleague is told. */
export const batchNote = 'batch'

/** The chosen tasks that can still be handed over, in the order of the choice. */
export const batchOf = (selected: readonly string[], open: readonly WorkbenchTask[]) =>
  selected.flatMap((id) => open.find((task) => task.id === id && isBatchable(task)) ?? [])

/** Whether a colleague has done a part of one of these already. */
export const hasDonePart = (tasks: readonly WorkbenchTask[], colleague: string) =>
  tasks.some((task) =>
    taskLegs(task).some(({ assignee, done }) => done && assignee.kind === 'ai' && assignee.id === colleague),
  )

/** How many tasks can be chosen at all. */
export const mostChosen = (open: readonly WorkbenchTask[]) =>
  Math.min(open.filter(isBatchable).length, batchAssignMax)

const eligible = (tasks: readonly WorkbenchTask[], members: readonly GroupRosterEntry[]) =>
  members.filter(({ id, kind }) => kind === 'ai' && !hasDonePart(tasks, id)).map(({ id }) => id)

/** Several tasks that go to one AI colleague together. */
export class BatchHandOver extends Store<View> {
  /** The question which colleague gets them. */
  readonly asking = new Over()
  /** Nobody knows whether this has arrived; the tasks tell, by a batch that wasn't there before. */
  #unsure: { order: BatchOrder; before: ReadonlySet<string> } | undefined

  constructor(private readonly workbench: Workbench) {
    super(nothing)
  }

  protected override whileHeard() {
    const { open } = tasksOf(this.workbench)
    const navigation = navigationOf(this.workbench)
    let { drawer } = navigation.snapshot()
    const stops = [
      open.subscribe(this.#look),
      navigation.subscribe(() => {
        const before = drawer
        drawer = navigation.snapshot().drawer
        if (drawer !== before) this.#stop()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  start = (first?: string) => {
    tasksOf(this.workbench).tellError('')
    this.change({ ...nothing, isOn: true, selected: first === undefined ? [] : [first] })
  }

  /** Nobody wants it any more, with what was written for it. */
  end = () => {
    if (this.snapshot().isOn) keptNotesOf(this.workbench).drop(batchNote)
    this.#stop()
  }

  #stop() {
    if (!this.snapshot().isOn) return
    tasksOf(this.workbench).tellError('')
    this.asking.clear()
    this.change(nothing)
  }

  toggle = (task: WorkbenchTask) => {
    if (!isBatchable(task)) return
    const { id } = task
    const selected = this.tasks().map((chosen) => chosen.id)
    const isChosen = selected.includes(id)
    const isFull = !isChosen && selected.length >= batchAssignMax
    const problem = isFull
      ? fillPlaceholders(workbenchTr('单次批量委派最多选择 {max} 项任务。'), { max: batchAssignMax })
      : ''
    tasksOf(this.workbench).tellError(problem)
    if (isFull) return
    this.change({ selected: isChosen ? selected.filter((other) => other !== id) : [...selected, id] })
  }

  clear = () => this.change({ selected: [] })

  /** As many as can go together, those that are chosen already first; nothing when these are all. */
  toggleAll = () => {
    tasksOf(this.workbench).tellError('')
    const open = this.#open()
    const selected = this.tasks().map(({ id }) => id)
    if (selected.length >= mostChosen(open)) return this.clear()
    const all = new Set([...selected, ...open.filter(isBatchable).map(({ id }) => id)])
    this.change({ selected: [...all].slice(0, batchAssignMax) })
  }

  ask = () => {
    const tasks = this.tasks()
    if (tasks.length === 0) return
    tasksOf(this.workbench).tellError('')
    const can = eligible(tasks, peopleOf(this.workbench).snapshot().members)
    const { colleague: before } = this.snapshot()
    const only = can.length === 1 ? can[0]! : ''
    this.change({ colleague: can.includes(before) ? before : only })
    this.asking.open(true)
  }

  choose = (colleague: string) => this.change({ colleague })

  /** Those that were on screen, as they were then: what has changed since the relay refuses. */
  handOver = async (chosen = this.tasks()) => {
    const { colleague } = this.snapshot()
    const note = this.#note()
    if (chosen.length === 0 || !colleague || hasDonePart(chosen, colleague)) return
    await this.#send({
      op: 'batch_assign',
      tasks: chosen.map(({ id, revision }) => ({ id, revision })),
      assignee: { kind: 'ai', id: colleague },
      ...(note && { note }),
    })
  }

  #note() {
    const { draft = '' } = keptNotesOf(this.workbench).get(batchNote) ?? {}
    return peopleOf(this.workbench).forOthers(draft.trim())
  }

  async #send(order: BatchOrder) {
    const tasks = tasksOf(this.workbench)
    const before = new Set(this.#batchesOf(order))
    this.#unsure = undefined
    const name = tasks.find(order.tasks[0]!.id)?.text
    const isDone = await tasks.run(async () => {
      if (!(await mayReach([order.assignee]))) return false
      try {
        await tasks.write(order)
      } catch (error) {
        if (isUncertain(error as { status?: number })) this.#unsure = { order, before }
        throw error
      }
    }, tasks.failureTeller(name))
    if (isDone) this.#done(order)
    else this.#look()
  }

  /** Ends the choice, unless somebody has gone on with others meanwhile. */
  #done({ note, tasks }: BatchOrder) {
    // Also where the drawer was left meanwhile: nobody else is to be told this.
    const notes = keptNotesOf(this.workbench)
    if (this.#note() === note) notes.drop(batchNote)
    const isOver = this.snapshot().selected.every((id) => tasks.some((task) => task.id === id))
    if (isOver) this.end()
    else this.#look()
  }

  /** The batches in which the colleague has tasks of an order. */
  #batchesOf({ assignee, tasks }: BatchOrder) {
    const ids = tasks.map(({ id }) => id)
    const legs = this.#open()
      .filter(({ id }) => ids.includes(id))
      .flatMap(taskLegs)
    return legs.flatMap((leg) => (leg.assignee.id === assignee.id ? (leg.work?.batch?.id ?? []) : []))
  }

  /** Those that would be handed over now. */
  tasks = () => batchOf(this.snapshot().selected, this.#open())

  #open = () => tasksOf(this.workbench).open.snapshot().rows

  /** What somebody has begun meanwhile can't be handed over any more. */
  #look = () => {
    const unsure = this.#unsure
    if (unsure && this.#batchesOf(unsure.order).some((id) => !unsure.before.has(id))) {
      this.#unsure = undefined
      tasksOf(this.workbench).settle(unsure.order)
      return this.#done(unsure.order)
    }
    const { isOn, selected } = this.snapshot()
    const { error, isLoaded, rows } = tasksOf(this.workbench).open.snapshot()
    if (!isOn || !isLoaded || error) return
    if (rows.length === 0) return this.#stop()
    const left = this.tasks().map(({ id }) => id)
    if (left.length === selected.length) return
    this.change({ selected: left })
    if (left.length === 0) this.asking.clear()
  }
}

export const batchHandOverOf = perWorkbench((workbench) => new BatchHandOver(workbench))
