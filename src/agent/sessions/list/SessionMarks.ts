/*
 * Asks a computer for its tasks while somebody listens, and turns them into a mark for each
 * session. A notice from the computer, or reaching it, schedules a load; the answer, like a change
 * of the views, leads to a fresh look that compares the tasks with when the user last viewed each
 * session. The computer and the phone have clocks of their own, so a view is dated by the task's
 * time where that is later.
 */
import { isNumberBetween, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { type SessionJobState, sessionJobStates } from '#shared/tasks/teamProgress.ts'
import { type SessionViews, sessionViews } from '../../mirror/SessionViews.ts'
import type { CodeHost } from './CodeHost.ts'

const taskSpacingMs = 2000

/** What is known of the work behind a session. */
type Task = Parameters<typeof sessionJobStates>[0][number] & { sessionId: string }

const states = ['queued', 'running', 'cancelling', 'done', 'error', 'cancelled'] as const

interface View {
  /** What goes on behind each session, or ended there since the user last looked. */
  marks: ReadonlyMap<string, SessionJobState>
}

export class SessionMarks extends Store<View> {
  /** Nothing while they may be out of date. */
  #tasks: readonly Task[] | undefined

  constructor(
    private readonly host: CodeHost,
    /** The ids of the sessions that are listed. */
    private readonly listed: () => readonly string[],
    private readonly views: SessionViews = sessionViews,
  ) {
    super({ marks: new Map() })
  }

  protected override whileHeard() {
    const { ctl, device, clock } = this.host
    const reload = new Reload(({ signal }) => {
      startedAt = clock.now()
      return this.#load(signal)
    })
    let startedAt = Number.NEGATIVE_INFINITY
    let cancel: (() => void) | undefined
    // One timer serves all notices until it fires. After a load that started at 10,000, a notice
    // at 10,500 waits 1,500 ms; the very first waits 0, as startedAt is still minus infinity.
    const schedule = () => {
      cancel ??= clock.after(Math.max(0, startedAt + taskSpacingMs - clock.now()), () => {
        cancel = undefined
        void reload.refresh()
      })
    }
    const stops = [
      ctl.watchHost(device, { bgTasks: schedule }),
      this.host.onReached(schedule),
      this.views.subscribe(this.#look),
      () => cancel?.(),
      () => reload.stop(),
    ]
    schedule()
    return () => {
      // Until the next load, a change of the views finds no tasks and leaves the marks alone.
      this.#tasks = undefined
      for (const stop of stops) stop()
    }
  }

  /** The user opens a session and sees what ended there. */
  opened(id: string) {
    // An end that the computer dates 60 s ahead would otherwise be newer than this view, and its
    // mark would stay.
    this.views.markSessionViewed(id, Math.max(this.host.clock.now(), this.#latest().get(id) ?? 0))
  }

  async #load(signal: AbortSignal) {
    const { ctl, device } = this.host
    const tasks = await ctl.tasksList(device)
    if (!tasks || signal.aborted) return
    this.#tasks = tasks.flatMap((task) => readCodeTask(task) ?? [])
    this.#look()
  }

  #look = () => {
    if (!this.#tasks) return
    const latest = this.#latest()
    // Comes before the marks are worked out, since they read the view times that are settled here.
    for (const id of this.listed()) this.views.settleLeftSession(id, latest.get(id) ?? 0)
    this.change({ marks: sessionJobStates(this.#tasks, this.views.lastViewedAt) })
  }

  /** When something last happened behind each session. */
  #latest() {
    const latest = new Map<string, number>()
    for (const { sessionId, finishedAt, updatedAt } of this.#tasks ?? []) {
      latest.set(sessionId, Math.max(latest.get(sessionId) ?? 0, finishedAt ?? updatedAt))
    }
    return latest
  }
}

/**
 * A missing world counts as code. An unknown status drops the task, an unusable time doesn't:
 * updatedAt becomes 0, and without finishedAt #latest goes by updatedAt.
 */
function readCodeTask(task: unknown): Task | undefined {
  if (!isRecord(task) || (task.world ?? 'code') !== 'code' || typeof task.sessionId !== 'string')
    return undefined
  const status = states.find((state) => state === task.status)
  const timeOf = (value: unknown) => (isNumberBetween(value, 0, Number.MAX_SAFE_INTEGER) ? value : undefined)
  if (!status) return undefined
  const updatedAt = timeOf(task.updatedAt) ?? 0
  return { sessionId: task.sessionId, status, createdAt: 0, updatedAt, finishedAt: timeOf(task.finishedAt) }
}
