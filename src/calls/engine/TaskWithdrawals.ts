import { type Clock, inTime } from '#platform/clock.ts'
import { quietly } from '#shared/Listeners.ts'
import type { CallTaskEntry } from './callTask.ts'
import { withdrawOutcome } from './deliveryRecords.ts'
import type { TaskDesk } from './TaskDesk.ts'
import type { HostAnswer } from './withdrawDecision.ts'

interface Withdrawal {
  /** What must know first whether the task was taken back. */
  parked: (() => void)[]
  /** The task's own run has said that its message is gone. */
  isTakenBack: boolean
  over: Promise<void>
}

/** Asks the computer to take back the messages of tasks, one question at a time for each. */
export class TaskWithdrawals {
  readonly #pending = new Map<number, Withdrawal>()

  constructor(
    private readonly desk: TaskDesk,
    private readonly clock: Clock,
    private readonly timeoutMs: number,
  ) {}

  isPending = (task: number) => this.#pending.has(task)

  /** Runs the action once the computer has answered. */
  park(task: number, action: () => void) {
    this.#pending.get(task)?.parked.push(action)
  }

  confirm(task: number) {
    const withdrawal = this.#pending.get(task)
    if (withdrawal) withdrawal.isTakenBack = true
  }

  async untilOver(task: number) {
    await this.#pending.get(task)?.over
  }

  /** Lets `decide` act on the answer before anything that waits for it. */
  async ask<Decision>(entry: CallTaskEntry, decide: (answer: HostAnswer) => Decision): Promise<Decision> {
    const { task } = entry
    let end = () => {}
    const over = new Promise<void>((resolve) => {
      end = resolve
    })
    const withdrawal: Withdrawal = { parked: [], isTakenBack: false, over }
    this.#pending.set(task, withdrawal)
    try {
      const answer = await this.#answerFor(entry)
      if (withdrawal.isTakenBack && answer !== 'withdrawn')
        this.desk.trace('withdraw.gate', { task, withdraw: answer })
      return decide(withdrawal.isTakenBack ? 'withdrawn' : answer)
    } finally {
      this.#pending.delete(task)
      for (const action of withdrawal.parked) quietly(action)
      end()
    }
  }

  async #answerFor(entry: CallTaskEntry): Promise<HostAnswer> {
    const { task } = entry
    const reply = this.#replyFor(entry)
    const said = await inTime(this.clock, this.timeoutMs, reply, 'timeout')
    if (said === 'timeout') {
      this.desk.trace('withdraw.timeout', { task })
      void reply.then((late) => this.#hearLate(entry, late))
    }
    this.desk.trace('withdraw', { task, withdraw: said })
    return withdrawOutcome(said) ?? 'unreachable'
  }

  async #replyFor({ deliveryId }: CallTaskEntry) {
    try {
      return withdrawOutcome(await this.desk.io.withdrawDelivery(deliveryId!)) ?? 'unparsed'
    } catch {
      return 'error'
    }
  }

  /** The user was told that nobody knows, but what was taken back must not count as work to be done. */
  #hearLate(entry: CallTaskEntry, withdraw: string) {
    this.desk.trace('withdraw.late', { task: entry.task, withdraw })
    if (withdraw !== 'withdrawn' || entry.status !== 'running') return
    this.desk.closeWithdrawn(entry)
    this.desk.sendLedger()
  }
}
