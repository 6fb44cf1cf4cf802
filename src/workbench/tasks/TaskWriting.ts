import { isUncertain } from '#shared/isUncertain.ts'
import type { OnceOnly, RequestKeys } from '#shared/RequestKeys.ts'
import { sameJson } from '#shared/sameJson.ts'
import { WorkbenchError } from '../api/workbenchRequest.ts'
import type { WorkbenchTask, WorkbenchTaskOp } from '../records/task.ts'
import { navigationOf } from '../screen/Navigation.ts'
import type { Workbench } from '../Workbench.ts'
import type { TaskTalk } from './TaskTalk.ts'
import { taskLegs } from './taskLegs.ts'
import { isTaskChange, type TaskChange, wasChanged } from './wasChanged.ts'

/** An op without the name that the store gives it. */
export type TaskOrder = WorkbenchTaskOp extends infer Op
  ? Op extends { requestId: string }
    ? Omit<Op, 'requestId'>
    : never
  : never

/** What tells an order from those that can be open beside it. */
export interface OrderName extends Pick<TaskOrder, 'op'> {
  id?: string
  workbenchId?: string
}

/** In a lively discussion others may be faster again. */
const mostTries = 4

const assigneesOf = (task: WorkbenchTask) => taskLegs(task).map(({ assignee }) => assignee)

interface Parts {
  workbench: Workbench
  keys: RequestKeys
  talk: TaskTalk
  /** A task as it was told last, and as the relay has it now. */
  find: (id: string) => WorkbenchTask | undefined
  read: (id: string) => Promise<WorkbenchTask | undefined>
  /** Hears of each order that was carried out, with what has become of its task. */
  onWritten: (order: TaskOrder, task: WorkbenchTask | undefined) => void
  /** Hears that an order was carried out though its answer had got lost. */
  onSettled: () => void
  /** What the user does next waits for this. */
  holdUp: (work: Promise<unknown>) => void
}

/** Brings orders about tasks to the relay, each once, however often it is tried. */
export class TaskWriting {
  /** Up to which revision the user has changed tasks; the lists may still have these. */
  readonly #changed = new Map<string, number>()
  /** Nobody knows whether this was done; its task tells, be it after an outage. */
  #lost: TaskChange | undefined

  constructor(private readonly parts: Parts) {}

  /** Fails with what the relay says. */
  write = (order: TaskOrder) =>
    order.op === 'annotate' || order.op === 'complete' ? this.#writeAmongOthers(order) : this.#write(order)

  /** What others say at the same time is no conflict with one's own word, as long as the same people have the task. */
  async #writeAmongOthers(
    order: Extract<TaskOrder, { op: 'annotate' | 'complete' }>,
    task = this.parts.find(order.id),
    tries = mostTries,
  ): Promise<WorkbenchTask | undefined> {
    try {
      return await this.#write(order)
    } catch (error) {
      const isOvertaken = task && tries > 1 && error instanceof WorkbenchError && error.status === 409
      const newest = isOvertaken ? await this.parts.read(order.id).catch(() => undefined) : undefined
      const isSameTask = task && newest && sameJson(assigneesOf(newest), assigneesOf(task))
      if (!isSameTask || newest.revision <= order.revision) throw error
      return this.#writeAmongOthers({ ...order, revision: newest.revision }, task, tries - 1)
    }
  }

  async #write(order: TaskOrder): Promise<WorkbenchTask | undefined> {
    const { keys, onWritten, talk, workbench } = this.parts
    const takeBack = order.op === 'annotate' ? talk.mention(order.id, order.mentions) : () => {}
    if (order.op === 'cancel_work') talk.forgetMentions(order.id)
    const newest = await this.#afterOwnChange(order)
    const request = await keys.begin(this.#whatIs(order), contentOf(order))
    const op = { ...order, ...newest, requestId: request.key } as WorkbenchTaskOp
    try {
      const task = await workbench.api.workbench.write(op)
      request.settle()
      this.#noteChange(op)
      onWritten(order, task)
      workbench.news.tell({ records: true, people: false })
      return task
    } catch (error) {
      takeBack()
      const status = error instanceof WorkbenchError ? error.status : undefined
      if (!isUncertain({ status })) request.settle()
      else if (isTaskChange(op)) {
        this.#lost = op
        await this.lookForLost()
        if (!this.#lost) return undefined
      }
      throw error
    }
  }

  /** A change whose answer got lost may turn out as made. */
  lookForLost = async () => {
    const { workbench } = this.parts
    const order = this.#lost
    const isMade = order && (await wasChanged(workbench, order).catch(() => false))
    if (!isMade || order !== this.#lost) return
    this.#lost = undefined
    this.settle(order)
    if (order.op === 'delete') navigationOf(workbench).closeTask(order.id)
  }

  /** The user has gone on to something else, whatever became of the last change. */
  forgetLost = () => {
    this.#lost = undefined
  }

  /** An order whose answer was lost has turned up as done. The same once more is another wish, which waits for that. */
  settle = (order: TaskOrder) => {
    this.forget(order)
    this.#noteChange(order)
    this.parts.onSettled()
  }

  /** The words are gone that an order had whose answer was lost: the same ones, written anew, are another wish. */
  forget = (order: OrderName) => {
    this.parts.holdUp(this.parts.keys.forget(this.#whatIs(order)))
  }

  #whatIs({ id = '', op, workbenchId = '' }: OrderName): OnceOnly {
    const { conv, signIn } = this.parts.workbench
    return [signIn.me, 'task', conv, op, id || workbenchId]
  }

  #noteChange(order: TaskOrder) {
    for (const { id, revision } of seenIn(order)) this.#changed.set(id, revision)
  }

  /** What the user has done just now is no conflict with what they do next. */
  async #afterOwnChange(order: TaskOrder) {
    if (!('revision' in order) || order.revision > (this.#changed.get(order.id) ?? -1)) return {}
    const task = await this.parts.read(order.id).catch(() => undefined)
    return task && { revision: task.revision }
  }
}

/**
 * What tells one wish from another. An assignment that was carried out has raised the revision of its task, so that the
 * next one for the same colleague is another. A note is the same for as long as its words are.
 */
function contentOf(order: TaskOrder) {
  if (order.op !== 'annotate') return order
  const { revision: _, ...content } = order
  return content
}

/** The tasks that an order changes, as the user saw them. */
function seenIn(order: TaskOrder) {
  if (order.op === 'batch_assign') return order.tasks
  return 'revision' in order ? [order] : []
}
