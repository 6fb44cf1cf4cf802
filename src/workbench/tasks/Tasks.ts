import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { type RequestKeys, requestKeys } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { lateMs } from '#shared/sync/late.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import type { TasksQuestion } from '../api/workbenchApi.ts'
import { isGone } from '../api/workbenchRequest.ts'
import { mayReach } from '../discussion/mayReach.ts'
import { isSame } from '../discussion/replyTarget.ts'
import { peopleOf } from '../people/People.ts'
import { saverKeyOf } from '../records/fields.ts'
import { isTaskId, type TaskLeg, type WorkbenchTask } from '../records/task.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { type SpacesView, spaceScope, spacesOf } from '../spaces/Spaces.ts'
import { liveTasksOf } from '../stage/liveTasks.ts'
import { redactUrls } from '../texts/redactUrls.ts'
import { workbenchTr } from '../texts/workbenchTr.ts'
import { perWorkbench, type Workbench } from '../Workbench.ts'
import { DoneTasks } from './DoneTasks.ts'
import { OtherTasks } from './OtherTasks.ts'
import { replyActivityDigest } from './replyActivityDigest.ts'
import { TaskTalk } from './TaskTalk.ts'
import { type OrderName, type TaskOrder, TaskWriting } from './TaskWriting.ts'
import { hasFailed, taskLegs } from './taskLegs.ts'
import { type TaskActivity, taskSavers, worksNow } from './taskSavers.ts'
import { taskWriteError } from './taskTexts.ts'

interface View {
  /** Something that the user has done is being carried out. */
  isBusy: boolean
  error: string
}

const followupsMs = 3000

/** The tasks of the space that is shown, and what people do with them. */
export class Tasks extends Store<View> {
  readonly open: Pages<WorkbenchTask>
  readonly done: DoneTasks
  readonly others: OtherTasks
  readonly talk: TaskTalk
  readonly #writing: TaskWriting
  readonly #reload: Reload
  readonly #followups: VisiblePolling
  readonly #asked = new Set<string>()
  /** What the user has just made, finished or deleted: the relay's lists may not show that yet. */
  readonly #moved = new Map<string, { order: TaskOrder; task: WorkbenchTask | undefined; at: number }>()
  #space: Pick<SpacesView, 'activeId' | 'isUsable'>
  /** The task that somebody has open, and what was known of it last. */
  #openedId: string | undefined
  #opened: WorkbenchTask | undefined

  constructor(
    private readonly workbench: Workbench,
    keys: RequestKeys = requestKeys,
  ) {
    super({ isBusy: false, error: '' })
    const { clock } = workbench.surroundings
    this.open = new Pages({
      idOf: ({ id }) => id,
      fetch: (cursor) => this.#ask({ state: 'open', ...(cursor && { cursor }) }),
    })
    const members = () => peopleOf(workbench).snapshot().members
    this.done = new DoneTasks({ clock, ask: this.#ask, members })
    this.others = new OtherTasks(this.#get)
    this.talk = new TaskTalk(clock.now)
    this.#writing = new TaskWriting({
      workbench,
      keys,
      talk: this.talk,
      find: this.find,
      read: this.read,
      onWritten: this.#noteMove,
      onSettled: () => this.change({ error: '' }),
      holdUp: (work) => {
        this.#last = this.#last.then(() => work)
      },
    })
    this.#reload = new Reload(async () => {
      await Promise.all([this.open.reload(), this.done.reload(), this.others.reload()])
      await this.#writing.lookForLost()
    })
    this.#followups = new VisiblePolling(this.#readFollowups, followupsMs, workbench.surroundings)
    this.#space = spacesOf(workbench).snapshot()
  }

  protected override whileHeard() {
    const { workbench } = this
    const spaces = spacesOf(workbench)
    const sources = [this.open, this.done.list, this.others, this.talk, peopleOf(workbench)]
    const stops = [
      workbench.news.on(({ records }) => {
        // What couldn't be read is tried again with the next news, whatever they are about.
        const hasFailed = [this.open, this.done.list].some((list) => list.snapshot().error)
        if (records || hasFailed) void this.reload()
      }),
      spaces.subscribe(this.#followSpace),
      ...[...sources, navigationOf(workbench)].map((store) => store.subscribe(this.#look)),
    ]
    this.#followSpace()
    void this.reload()
    this.#followups.start()
    return () => {
      this.#followups.stop()
      for (const stop of stops) stop()
      // Whoever comes back later mustn't see this work end then.
      liveTasksOf(workbench).tell({ liveTasks: [] })
    }
  }

  /** A task that is known, be it in a list or not, as it was told last. */
  find = (id: string): WorkbenchTask | undefined => {
    const rows = [...this.open.snapshot().rows, ...this.done.list.snapshot().rows]
    return newest([...rows.filter((task) => task.id === id), this.others.snapshot().tasks.get(id)])
  }

  activityOf = (id: string): TaskActivity => {
    const { pendingMentions, replyDigests } = this.talk.snapshot()
    const [digest, pending] = [replyDigests.get(id), pendingMentions.get(id)?.ids]
    const stage = peopleOf(this.workbench).snapshot().focus.activeResultMap.get(id)
    return { ...(digest && { digest }), ...(pending && { pending }), ...(stage && { stage }) }
  }

  /** Asks for a task that somebody opens from elsewhere; nothing when there is none any more. */
  read = (id: string) => this.others.read(id)

  reload = () => this.#reload.refresh()

  /** Told as it is; nothing takes back what was told before. */
  tellError = (error: string) => this.change({ error })

  /**
   * Taken before a wait: tells a failure where it was caused. Whoever has gone on reads which task it is about, by its
   * own words.
   */
  failureTeller = (about = '') => {
    const place = this.#place()
    const tell = lateWord(redactUrls(about))
    return (error: string) => (this.#place() === place ? this.change({ error }) : tell(error))
  }

  #tellerFor(id = navigationOf(this.workbench).snapshot().task) {
    return this.failureTeller(id && this.find(id)?.text)
  }

  /** What lies on top, and shows what went wrong. */
  #place() {
    const { drawer, result, task } = navigationOf(this.workbench).snapshot()
    return drawer ?? result?.id ?? task
  }

  /**
   * Does one thing after the other; whether it was done, which the action denies with `false`. What is asked for
   * meanwhile waits for its turn.
   */
  run = (action: () => Promise<unknown>, tellFailure = this.#tellerFor()): Promise<boolean> => {
    this.#waiting++
    this.change({ isBusy: true })
    const turn = this.#last.then(async () => {
      this.#writing.forgetLost()
      this.change({ error: '' })
      let isDone = false
      try {
        isDone = (await action()) !== false
      } catch (error) {
        tellFailure(taskWriteError(error, workbenchTr))
      }
      void this.reload()
      this.#waiting--
      this.change({ isBusy: this.#waiting > 0 })
      return isDone
    })
    this.#last = turn
    return turn
  }
  #last: Promise<unknown> = Promise.resolve()
  #waiting = 0

  /** Changes a task, once however often it is tried; whether it was done. */
  writeTaskOp = (order: TaskOrder) =>
    this.run(
      async () => (await mayReach(this.#startedBy(order))) && this.write(order),
      this.#tellerFor('id' in order ? order.id : undefined),
    )

  /** Those who get a task by an order, or get it anew. */
  #startedBy(order: TaskOrder) {
    if (order.op !== 'assign') return []
    const { assignee, assignees = assignee ? [assignee] : [], id } = order
    const task = this.find(id)
    const busy = task ? taskLegs(task).filter((leg) => !hasFailed(leg)) : []
    return assignees.filter((each) => !busy.some((leg) => isSame(leg.assignee, each)))
  }

  /** Writes as a part of a larger action; fails with what the relay says. */
  write = (order: TaskOrder) => this.#writing.write(order)

  /** Takes an order as done whose answer was lost. */
  settle = (order: TaskOrder) => this.#writing.settle(order)

  /** Lets go of an order without an answer: the same words, written anew, are another one. */
  forget = (order: OrderName) => this.#writing.forget(order)

  #noteMove = (order: TaskOrder, task: WorkbenchTask | undefined) => {
    const id = order.op === 'create' ? task?.id : 'id' in order && order.id
    // Whoever finishes their own part may leave the task open for others.
    const isMove = order.op === 'complete' ? task?.done !== false : ['create', 'delete'].includes(order.op)
    if (id && isMove) this.#moved.set(id, { order, task, at: this.workbench.surroundings.clock.now() })
  }

  #withMoved(rows: readonly WorkbenchTask[], { cursor, q, state }: TasksQuestion, space = '') {
    const now = this.workbench.surroundings.clock.now()
    const moved = new Map([...this.#moved].filter(([, { at }]) => now - at < lateMs))
    const isThere = ({ id }: WorkbenchTask) => {
      const op = moved.get(id)?.order.op
      return op !== 'delete' && (op !== 'complete' || state === 'done')
    }
    const made = [...moved.values()].flatMap(({ order, task }) =>
      order.op === 'create' && (order.workbenchId ?? '') === space && task ? task : [],
    )
    const isMissing = ({ id }: WorkbenchTask) => rows.every((row) => row.id !== id)
    const isFirst = state === 'open' && !cursor && !q
    return [...(isFirst ? made.filter(isMissing).reverse() : []), ...rows.filter(isThere)]
  }

  /** Lets a colleague begin, or not; `batch` decides all that was handed over with it. */
  decide = (task: string, work: string, approve: boolean, { batch = false } = {}) => {
    const decided = batch ? this.#batchWith(task, work) : [{ task, work }]
    const isDecided = (each: (typeof decided)[number]) => this.#isDecided(each.task, each.work, approve)
    return this.run(async () => {
      if (approve && !(await ensureAiConsent())) return false
      const problem = await this.workbench.api.workbench.decide(task, work, approve, { batch }).then(
        ({ unavailable }) => unavailable && new Error(workbenchTr('审批已失效')),
        (error: unknown) => error,
      )
      // It may have been done though the answer got lost, or by somebody else.
      const answers = problem ? await Promise.all(decided.map(isDecided)).catch(() => [false]) : []
      if (answers.includes(false)) throw problem
      this.workbench.news.tell({ records: true, people: false })
    }, this.#tellerFor(task))
  }

  /** All work that waits for leave together with this one, as far as it is known. */
  #batchWith(task: string, work: string) {
    const legs = this.#all().flatMap((each) =>
      taskLegs(each).map((leg) => ({ task: each.id, work: leg.work })),
    )
    const batch = legs.find((leg) => leg.work?.id === work)?.work?.batch?.id
    const waiting = legs.flatMap((leg) => {
      if (!batch || leg.work?.batch?.id !== batch) return []
      return leg.work.state === 'awaiting' && leg.work.canDecide ? { task: leg.task, work: leg.work.id } : []
    })
    return waiting.length > 0 ? waiting : [{ task, work }]
  }

  async #isDecided(id: string, work: string, approve: boolean) {
    const task = await this.read(id)
    const state = task && [task, ...taskLegs(task)].find((leg) => leg.work?.id === work)?.work?.state
    if (state) return (approve ? ['pending', 'running', 'done'] : ['denied']).includes(state)
    const { comments } = await this.workbench.api.workbench.replies(id)
    const approval = comments.flatMap(({ approvals }) => approvals).find(({ taskId }) => taskId === work)
    return approval?.status === (approve ? 'approved' : 'denied')
  }

  #ask = async (question: TasksQuestion) => {
    const scope = spaceScope(this.workbench)
    try {
      const { nextCursor, tasks } = await this.workbench.api.workbench.list({ ...question, ...scope })
      const rows = this.#withMoved(tasks, question, scope.workbenchId)
      return { rows, ...(nextCursor && { next: nextCursor }) }
    } catch (error) {
      if (isGone(error) && this.#listed().length > 0) this.#forgetAll()
      throw error
    }
  }

  /** Whoever was put out of the group sees its tasks no more. */
  #forgetAll() {
    this.#opened = undefined
    void this.open.restart()
    this.done.restart()
    this.others.clear()
    this.talk.clear()
  }

  #get = async (id: string) => {
    try {
      return await this.workbench.api.workbench.get(id)
    } catch (error) {
      if (isGone(error)) return undefined
      throw error
    }
  }

  #followSpace = () => {
    const before = this.#space
    const { activeId, isUsable } = spacesOf(this.workbench).snapshot()
    if (activeId === before.activeId && isUsable === before.isUsable) return
    this.#space = { activeId, isUsable }
    const isOther = activeId !== before.activeId
    if (isOther) this.#opened = undefined
    void this.open.restart()
    // Before spaces were known of, the lists had the tasks of all.
    if (isOther) this.done.restart()
    else void this.done.reload()
    // Only without the former rows nobody is told to work on them again.
    liveTasksOf(this.workbench).tell({ openCount: 0, liveTasks: [] })
    this.others.clear()
    if (!isOther) return
    this.talk.clear()
    this.change({ error: '' })
  }

  #readFollowups = () => {
    // The discussion that is open reads itself.
    const { result, task: opened } = navigationOf(this.workbench).snapshot()
    for (const { activeFollowups = 0, id } of this.#all()) {
      if (id === opened && !result) continue
      if (activeFollowups === 0) this.talk.endFollowups(id)
      else if (!this.#asked.has(id)) void this.#readFollowup(id)
    }
  }

  async #readFollowup(id: string) {
    this.#asked.add(id)
    const page = await this.workbench.api.workbench.replies(id).catch(() => undefined)
    this.#asked.delete(id)
    const task = page && this.find(id)
    if (task) this.talk.mergeReplyDigest(id, replyActivityDigest(task, page.comments))
  }

  #listed = () => [...this.open.snapshot().rows, ...this.done.list.snapshot().rows]

  #all() {
    const rows = [...this.#listed(), ...this.others.snapshot().tasks.values()]
    return [...new Map(rows.map((task) => [task.id, task])).values()]
  }

  #look = () => {
    const { task } = navigationOf(this.workbench).snapshot()
    // What went wrong with one task says nothing of the next.
    if (task !== this.#openedId) this.change({ error: '' })
    this.#openedId = task
    this.#holdOthers()
    this.#tellLive()
  }

  /** A task that leaves its list, be it done or not searched for, neither closes nor ends by that. */
  #holdOthers() {
    const { task: opened } = navigationOf(this.workbench).snapshot()
    this.#opened = opened ? (this.find(opened) ?? this.#opened) : undefined
    const worked = liveTasksOf(this.workbench)
      .snapshot()
      .liveTasks.map(({ task }) => task)
    const active = [...peopleOf(this.workbench).snapshot().focus.activeResultMap.keys()].filter(isTaskId)
    const wanted = new Set([...worked.map(({ id }) => id), ...active, ...(opened ? [opened] : [])])
    for (const { id } of this.#listed()) wanted.delete(id)
    this.others.hold(wanted, this.#opened ? [...worked, this.#opened] : worked)
  }

  /** Tells the stage who works on which task; the members know it from there. */
  #tellLive() {
    const liveTasks = this.#all().flatMap((task) => {
      const { legs, liveAiSavers: liveSavers } = taskSavers(task, this.activityOf(task.id))
      if (liveSavers.length === 0) return []
      const own = legs.filter((leg) => worksNow(task, leg) || isOpenBot(leg)).map(saverOfLeg)
      const fromComment =
        task.done || (task.activeFollowups ?? 0) > 0 || liveSavers.some((saver) => !own.includes(saver))
      return [{ task, liveSavers, fromComment }]
    })
    const next = { openCount: this.open.snapshot().rows.length, liveTasks }
    const live = liveTasksOf(this.workbench)
    if (!sameJson(live.snapshot(), next)) live.tell(next)
  }
}

const newest = (copies: readonly (WorkbenchTask | undefined)[]) =>
  copies.reduce((best, task) => (task && (!best || task.revision > best.revision) ? task : best), undefined)

const isOpenBot = ({ assignee, done }: TaskLeg) => !done && assignee.kind === 'bot'
const saverOfLeg = ({ assignee }: TaskLeg) => saverKeyOf(assignee)

export const tasksOf = perWorkbench((workbench) => new Tasks(workbench))
