/*
 * Plays a colleague's move between two computers as six steps timed by the source computer's
 * clock. run marks the colleague, then raises #step until all steps are done or #isStopped finds a
 * reason to halt. An error keeps both step and mark, so a later run resumes there, while #finish
 * and #giveUp end the move for good. The colleague changes computers only in #finish, through
 * relocate, so a move that halts earlier leaves them where they were.
 */
import { randomUUID } from 'node:crypto'
import type { Computer } from '../../computer/computer.ts'
import { stateOf } from '../../core/stateOf.ts'
import { type Colleague, colleaguesOf } from '../colleagues/state.ts'
import { relocate } from './relocate.ts'

const steps = [
  { phase: 'preparing', message: '正在准备资料' },
  { phase: 'uploading', message: '正在发送资料' },
  { phase: 'uploading', message: '正在发送资料' },
  { phase: 'uploading', message: '正在发送资料' },
  { phase: 'committing', message: '正在完成交接' },
  { phase: 'activating', message: '正在激活目标同事' },
] as const
const stepMs = 1500

export interface MoveOrder {
  targetHostId: string
  cwd: string
  includeWorkspace: boolean
  acknowledgeKbDetach: boolean
}

interface Result {
  ok: true
  targetHostId: string
  sessionId: string
  warnings: string[]
}

/** A colleague's way from one of a person's computers to another one. */
export class Move {
  #step = 0
  #isRunning = false
  #isOver = false
  #isCancelled = false
  #error = ''
  #result: Result | undefined

  constructor(
    private readonly source: Computer,
    private readonly colleague: Colleague,
    readonly order: MoveOrder,
    /** The result of the move before, which computers tell until there is a new one. */
    former?: Move,
  ) {
    this.#result = former?.status().result
  }

  get isPending() {
    return !this.#isOver
  }

  status() {
    // #step is 6 after the last step, one past the end of the list, so it is held at 5; without
    // that, a finished move would read phase from undefined and throw.
    const { message, phase } = steps[Math.min(this.#step, steps.length - 1)]!
    return {
      pending: this.isPending,
      running: this.#isRunning,
      ...(this.isPending && {
        ...this.order,
        progress: { phase, message, total: steps.length, completed: this.#step },
      }),
      ...(this.#error && { error: this.#error }),
      ...(this.#result && { result: this.#result }),
    }
  }

  /** Goes on where it had stopped. */
  async run() {
    if (this.#isRunning || this.#isOver) return
    this.#isRunning = true
    this.#error = ''
    this.#mark()
    while (this.#step < steps.length && !this.#isStopped()) {
      await this.source.clock.wait(stepMs)
      // Asked again because the target may have gone offline or a cancel may have come during the
      // wait. An interrupted step does not count, so a resumed run waits for it anew.
      if (!this.#isStopped()) this.#step++
    }
    this.#isRunning = false
    if (this.#isCancelled) this.#giveUp()
    else if (!this.#error) this.#finish()
  }

  /** Too late once the new computer has taken over: then the move goes on. */
  async cancel() {
    if (this.#isCommitted) return
    this.#isCancelled = true
    // A running move sees the flag after its current wait and gives up by itself. One that an
    // error has halted has no loop to see it, so it is ended here.
    if (this.#isRunning) return
    await this.source.clock.wait(stepMs)
    this.#giveUp()
  }

  get #isCommitted() {
    // Steps 0 to 3 can still be cancelled, 4 and 5 cannot; at 6 there is no phase, which counts as
    // committed too.
    return steps[this.#step]?.phase !== 'preparing' && steps[this.#step]?.phase !== 'uploading'
  }

  get #target() {
    return this.source.account.computers.find(({ device }) => device === this.order.targetHostId)
  }

  #isStopped() {
    if (this.#isCancelled) return true
    const failures = failuresOf(this.source)
    if (!this.#target?.online) this.#error = '目标电脑已离线，请等待它重新连接。'
    else if (this.#step > 1 && failures.length > 0) this.#error = failures.shift()!
    return this.#error !== ''
  }

  #mark() {
    const { colleague, order, source } = this
    const { sessionId } = colleague
    const { targetHostId } = order
    // A resumed move keeps the migration, and with it the id, that its first run set.
    colleague.migration ??= {
      id: randomUUID(),
      state: 'prepared',
      sourceHostId: source.device,
      targetHostId,
      sessionId,
    }
    source.colleaguesChanged()
  }

  #giveUp() {
    this.#isOver = true
    this.#error = ''
    this.colleague.migration = undefined
    this.source.colleaguesChanged()
  }

  #finish() {
    const { cwd, includeWorkspace, targetHostId } = this.order
    const changes = { kbIds: undefined }
    const { sessionId } = relocate(this.colleague, this.source, { computer: this.#target!, cwd }, changes)
    this.#isOver = true
    const warnings = includeWorkspace ? ['已跳过 2 个依赖缓存文件夹'] : []
    this.#result = { ok: true, targetHostId, sessionId, warnings }
  }
}

/** Why the next moves from a computer fail half-way. */
export const failuresOf = stateOf((_: Computer): string[] => [])

/** The last move of each colleague from a computer. */
export const movesOf = stateOf((_: Computer) => new Map<string, Move>())

export const colleagueOn = (computer: Computer, id: string) =>
  colleaguesOf(computer).find((colleague) => colleague.id === id)
