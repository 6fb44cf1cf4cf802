import { isUncertain, type RequestKeys, requestKeys } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { WorkbenchError } from '../api/workbenchRequest.ts'
import { peopleOf } from '../people/People.ts'
import type { TaskLeg, WorkbenchTask, WorkbenchTaskOp } from '../records/task.ts'
import { spaceScope, spacesOf } from '../spaces/Spaces.ts'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { replyActivityDigest } from './replyActivityDigest.ts'
import { TaskTalk } from './TaskTalk.ts'
import { taskLegs } from './taskLegs.ts'
import { type TaskActivity, taskSavers, worksNow } from './taskSavers.ts'
import { taskWriteError } from './taskTexts.ts'

interface View {
  /** Something that the user has done is being carried out. */
  isBusy: boolean
  error: string
  /** What the done tasks are searched for. */
  filter: string
  /** The completed ones are asked for once somebody wants to see them. */
  isDoneOpen: boolean
  /** Tasks that somebody has open though no list has them. */
  extraTasks: ReadonlyMap<string, WorkbenchTask>
}

/** An op without what the store adds itself. */
export type TaskOrder = WorkbenchTaskOp extends infer Op
  ? Op extends { requestId: string }
    ? Omit<Op, 'requestId' | 'workbenchId'>
    : never
  : never

const followupsMs = 3000
const membersSearched = 60

/** The tasks of the space that is shown, and what people do with them. */
export class Tasks extends Store<View> {
  readonly open: Pages<WorkbenchTask>
  readonly done: Pages<WorkbenchTask>
  readonly talk: TaskTalk
  readonly #followups: VisiblePolling
  readonly #asked = new Set<string>()

  constructor(
    private readonly workbench: Workbench,
    private readonly keys: RequestKeys = requestKeys,
  ) {
    super({ isBusy: false, error: '', filter: '', isDoneOpen: false, extraTasks: new Map() })
    const idOf = ({ id }: WorkbenchTask) => id
    this.open = new Pages({
      idOf,
      fetch: (cursor) => this.#list({ state: 'open', ...(cursor && { cursor }) }),
    })
    this.done = new Pages({ idOf, fetch: (cursor) => this.#listDone(cursor) })
    this.talk = new TaskTalk(workbench.surroundings.clock.now)
    this.#followups = new VisiblePolling(this.#readFollowups, followupsMs, workbench.surroundings)
  }

  protected override whileHeard() {
    const spaces = spacesOf(this.workbench)
    let space = spaces.snapshot().activeId
    const people = peopleOf(this.workbench)
    const stops = [
      this.workbench.news.on(({ records }) => records && void this.reload()),
      spaces.subscribe(() => {
        const { activeId } = spaces.snapshot()
        if (activeId === space) return
        space = activeId
        this.talk.clear()
        this.change({ extraTasks: new Map(), filter: '', error: '' })
        void this.open.restart()
        if (this.snapshot().isDoneOpen) void this.done.restart()
      }),
      ...[this.open, this.done, this.talk, people].map((store) => store.subscribe(this.#tell)),
    ]
    void this.open.refresh()
    this.#followups.start()
    return () => {
      this.#followups.stop()
      for (const stop of stops) stop()
    }
  }

  find = (id: string) =>
    [...this.open.snapshot().rows, ...this.done.snapshot().rows].find((task) => task.id === id) ??
    this.snapshot().extraTasks.get(id)

  activityOf = (id: string): TaskActivity => {
    const { pendingMentions, replyDigests } = this.talk.snapshot()
    const [digest, pending] = [replyDigests.get(id), pendingMentions.get(id)?.ids]
    const stage = peopleOf(this.workbench).snapshot().focus.activeResultMap.get(id)
    return { ...(digest && { digest }), ...(pending && { pending }), ...(stage && { stage }) }
  }

  /** Reads a task that somebody opens from elsewhere; nothing when there is none any more. */
  read = async (id: string): Promise<WorkbenchTask | undefined> => {
    const task = await this.workbench.api.workbench.get(id)
    const extraTasks = new Map(this.snapshot().extraTasks)
    if (task?.id === id) extraTasks.set(id, task)
    else extraTasks.delete(id)
    this.change({ extraTasks })
    return extraTasks.get(id)
  }

  reload = async () => {
    const extra = [...this.snapshot().extraTasks.keys()].map((id) => this.read(id).catch(() => undefined))
    await Promise.all([this.open.reload(), this.snapshot().isDoneOpen && this.done.reload(), ...extra])
  }

  showDone = () => {
    if (this.snapshot().isDoneOpen) return
    this.change({ isDoneOpen: true })
    void this.done.refresh()
  }

  search = (filter: string) => {
    if (filter === this.snapshot().filter) return
    this.change({ filter, isDoneOpen: true })
    void this.done.restart()
  }

  forgive = () => this.change({ error: '' })

  tellError = (error: string) => this.change({ error })

  /** Does one thing after the other; whether it was done. What is asked for meanwhile waits for its turn. */
  run = (action: () => Promise<unknown>): Promise<boolean> => {
    const turn = this.#last.then(async () => {
      this.change({ isBusy: true, error: '' })
      let isDone = true
      try {
        await action()
      } catch (error) {
        isDone = false
        this.change({ error: taskWriteError(error, workbenchTr) })
      }
      void this.reload()
      this.change({ isBusy: false })
      return isDone
    })
    this.#last = turn
    return turn
  }
  #last: Promise<unknown> = Promise.resolve()

  /** Changes a task, once however often it is tried; whether it was done. */
  writeTaskOp = (order: TaskOrder) => this.run(() => this.write(order))

  /** The same for a part of a larger action; fails with what the relay says. */
  write = async (order: TaskOrder): Promise<WorkbenchTask | undefined> => {
    const isNote = order.op === 'annotate'
    const takeBack = isNote ? this.talk.mention(order.id, order.mentions) : () => {}
    if (order.op === 'cancel_work') this.talk.forgetMentions(order.id)
    const { conv, signIn } = this.workbench
    const { revision: _, ...content } = { revision: 0, ...order }
    // A change whose answer got lost has raised the revision itself: it has no part in what is the same.
    const about = 'id' in order ? order.id : ''
    const request = await this.keys.begin([signIn.me, 'task', conv, order.op, about], content)
    try {
      const { workbenchId } = spaceScope(this.workbench)
      const space = order.op === 'create' && workbenchId ? { workbenchId } : {}
      const op = { ...order, ...space, requestId: request.key } as WorkbenchTaskOp
      const task = await this.workbench.api.workbench.write(op)
      request.settle()
      this.workbench.news.tell({ records: true, people: false })
      return task
    } catch (error) {
      takeBack()
      const status = error instanceof WorkbenchError ? error.status : undefined
      if (!isUncertain({ ...(status !== undefined && { status }) })) request.settle()
      throw error
    }
  }

  /** Lets a colleague begin, or not; `batch` decides all that was handed over with it. */
  decide = (task: string, work: string, approve: boolean, { batch = false } = {}) =>
    this.run(async () => {
      const { unavailable } = await this.workbench.api.workbench.decide(task, work, approve, { batch })
      if (unavailable) throw new Error(workbenchTr('审批已失效'))
      this.workbench.news.tell({ records: true, people: false })
    })

  async #list(question: { state: 'open' | 'done'; cursor?: string; q?: string; limit?: number }) {
    const { nextCursor, tasks } = await this.workbench.api.workbench.list({
      ...question,
      ...spaceScope(this.workbench),
    })
    return { rows: tasks, ...(nextCursor && { next: nextCursor }) }
  }

  /** A search finds tasks by their words, and by those who did them. */
  async #listDone(cursor?: string) {
    const { filter: q } = this.snapshot()
    const question = { state: 'done' as const, ...(q && { q }), ...(cursor && { cursor }) }
    const meant = q && !cursor ? this.#membersCalled(q) : []
    if (meant.length === 0) return this.#list(question)
    const [page, recent] = await Promise.all([
      this.#list(question),
      this.#list({ state: 'done', limit: membersSearched }).catch(() => ({ rows: [] })),
    ])
    const known = new Set(page.rows.map(({ id }) => id))
    const theirs = recent.rows.filter(
      (task) => !known.has(task.id) && taskLegs(task).some(({ assignee }) => isAmong(meant, assignee)),
    )
    const rows = [...page.rows, ...theirs].sort((one, other) => other.createdAt - one.createdAt)
    return { ...page, rows }
  }

  #membersCalled(text: string) {
    const wanted = text.toLowerCase()
    return peopleOf(this.workbench)
      .snapshot()
      .members.filter(({ name, subtitle }) => `${name}\n${subtitle}`.toLowerCase().includes(wanted))
  }

  #all() {
    const { extraTasks } = this.snapshot()
    const rows = [...this.open.snapshot().rows, ...this.done.snapshot().rows, ...extraTasks.values()]
    return [...new Map(rows.map((task) => [task.id, task])).values()]
  }

  #readFollowups = async () => {
    const tasks = this.#all().filter(({ activeFollowups, id }) => activeFollowups > 0 && !this.#asked.has(id))
    await Promise.all(
      tasks.map(async ({ id }) => {
        this.#asked.add(id)
        const page = await this.workbench.api.workbench.replies(id).catch(() => undefined)
        this.#asked.delete(id)
        if (page) this.talk.mergeReplyDigest(id, replyActivityDigest(page.comments))
      }),
    )
  }

  /** Tells the stage who works on which task; the members know it from there. */
  #tell = () => {
    const liveTasks = this.#all().flatMap((task) => {
      const { legs, liveAiSavers: liveSavers } = taskSavers(task, this.activityOf(task.id))
      if (liveSavers.length === 0) return []
      const own = legs.filter((leg) => worksNow(task, leg) || isOpenBot(leg)).map(saverOfLeg)
      const fromComment =
        task.done || task.activeFollowups > 0 || liveSavers.some((saver) => !own.includes(saver))
      return [{ task, liveSavers, fromComment }]
    })
    const next = { openCount: this.open.snapshot().rows.length, liveTasks }
    const live = liveTasksOf(this.workbench)
    if (JSON.stringify(live.snapshot()) === JSON.stringify(next)) return
    live.tell(next)
  }
}

const isAmong = (members: readonly { kind: string; id: string }[], { kind, id }: TaskLeg['assignee']) =>
  members.some((member) => member.kind === kind && member.id === id)

const isOpenBot = ({ assignee, done }: TaskLeg) => !done && assignee.kind === 'bot'
const saverOfLeg = ({ assignee: { kind, id } }: TaskLeg) => (kind === 'ai' ? `agent:${id}` : id)

export const tasksOf = perWorkbench((workbench) => new Tasks(workbench))
