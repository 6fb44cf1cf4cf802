import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { isHostReplyError } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import {
  type ListedTask,
  type Monitor,
  type Owner,
  readServiceList,
  readTask,
  readTasks,
  type Service,
} from './readWork.ts'

export interface WorkPlace extends Owner {
  host: string
}

export type WorkController = ComputerController &
  Pick<MultiNodeController, 'taskError' | 'tasksList' | 'watchHost'>

export interface WorkView {
  tasks: readonly ListedTask[]
  /** Tasks with the whole of their logs, for those that somebody has opened. */
  details: ReadonlyMap<string, ListedTask>
  services: readonly Service[]
  monitors: readonly Monitor[]
  /** The computer couldn't say what it runs; the last that it said is shown. */
  isUnreadable: boolean
  /** Its last answer got lost. */
  isUnanswered: boolean
  /** The computer is off; what it did last is shown. */
  isAway: boolean
}

/** What the assistant of a computer does beside its conversations: tasks, programs left running, monitors. */
export class AssistantWork extends Store<WorkView> {
  readonly #tasks = new Reload((turn) => this.#loadTasks(turn))
  /** The list as the computer sent it; the same one means that nothing changed. */
  #rows: readonly object[] | undefined
  readonly #services = new Reload((turn) => this.#loadServices(turn))

  constructor(
    private readonly ctl: WorkController,
    readonly place: WorkPlace,
    private readonly onAppActive = onAppActiveChange,
  ) {
    super({
      tasks: [],
      details: new Map(),
      services: [],
      monitors: [],
      isUnreadable: false,
      isUnanswered: false,
      isAway: false,
    })
  }

  protected override whileHeard() {
    const { ctl, place, refresh } = this
    let reach = ctl.reachOf(place.host)
    this.change({ isAway: reach === 'away' })
    const stops = [
      ctl.watchHost(place.host, { bgTasks: () => void refresh() }),
      ctl.changes.subscribe(() => {
        const before = reach
        reach = ctl.reachOf(place.host)
        this.change({ isAway: reach === 'away' })
        if (reach !== before && reach === 'there') void refresh()
      }),
      this.onAppActive((isActive) => void (isActive && refresh())),
    ]
    void refresh()
    return () => {
      for (const stop of stops) stop()
      this.#tasks.stop()
      this.#services.stop()
    }
  }

  refresh = async () => {
    await Promise.all([this.#tasks.refresh(), this.refreshServices()])
  }

  refreshServices = () => this.#services.refresh()

  async loadDetails(id: string) {
    const isSame = sameSignIn(this.ctl)
    const reply = await this.#command('tasks.get', { id }).catch(() => undefined)
    const task = isRecord(reply) && readTask(reply)
    if (task && isSame()) this.change({ details: new Map(this.snapshot().details).set(id, task) })
  }

  /** Part of the reason why a task failed. */
  readError = (id: string, offset: number) => this.ctl.taskError(id, 'user', offset, this.place.host)

  /** Fails when the computer can't be told. */
  async cancelTask(id: string) {
    await this.#command('tasks.cancel', { id })
    await this.refresh()
  }

  /** Of one conversation, or of all. */
  async clearTasks(owner?: Owner) {
    await this.#command('tasks.clearFinished', { ...owner })
    await this.refresh()
  }

  async clearServices(owner?: Owner) {
    await this.#command('services.clearFinished', { ...owner })
    await this.refreshServices()
  }

  /** Answers why the program may still run; empty when the computer gives no reason, nothing when it has ended. */
  async stopService(id: string): Promise<string | undefined> {
    const reply = await this.#command('services.stop', { id })
    void this.refresh()
    const { stopped, reason, pid } = isRecord(reply) ? reply : {}
    if (stopped === true) return undefined
    const why = typeof reason === 'string' ? reason : ''
    return why && typeof pid === 'number' ? `${why}（pid ${pid}）` : why
  }

  async readLog(id: string): Promise<string | undefined> {
    const reply = await this.#command('services.log', { id }).catch(() => undefined)
    return isRecord(reply) && typeof reply.text === 'string' ? reply.text : undefined
  }

  #command = (method: string, params: object = {}) =>
    computerOf(this.ctl, this.place.host).command(method, params)

  get #canAsk() {
    return this.ctl.reachOf(this.place.host) === 'there'
  }

  async #loadTasks({ signal }: LoadTurn) {
    if (!this.#canAsk) return
    const isSame = sameSignIn(this.ctl)
    const rows = await this.ctl.tasksList(this.place.host)
    if (!rows || rows === this.#rows || !isSame() || signal.aborted) return
    this.#rows = rows
    this.change({ tasks: readTasks(rows) })
  }

  async #loadServices({ signal }: LoadTurn) {
    if (!this.#canAsk) return
    const isSame = sameSignIn(this.ctl)
    try {
      const list = readServiceList(await this.#command('services.list'))
      if (isSame() && !signal.aborted) this.change({ ...list, isUnreadable: !list, isUnanswered: false })
    } catch (error) {
      if (!isSame() || signal.aborted) return
      // Whether it can be reached is told elsewhere.
      this.change(
        isHostReplyError(error) ? { isUnreadable: true, isUnanswered: false } : { isUnanswered: true },
      )
    }
  }
}
