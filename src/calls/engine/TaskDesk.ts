import type { Clock } from '#platform/clock.ts'
import type { CallServerFeature } from '#shared/calls/callFeatures.ts'
import { definedFields } from '#shared/definedFields.ts'
import { quietly } from '#shared/Listeners.ts'
import { CallTaskLedger } from './CallTaskLedger.ts'
import type { CallTaskMessage } from './callMessages.ts'
import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'
import type { CallCoordinatorIo, CallTraceValues } from './coordinatorIo.ts'
import { coveredText, withdrawnText } from './coordinatorTexts.ts'
import { callLedgerEntries } from './ledgerTexts.ts'
import { ProgressThrottle } from './ProgressThrottle.ts'
import { ToolCalls } from './ToolCalls.ts'

/** What a run or a notice says of the messages that the call has delivered. */
export interface DeliveryReads {
  read: ReadonlySet<string>
  requeued: ReadonlySet<string>
  /** Those that were put into the run's turn. */
  seen?: ReadonlySet<string>
}

/** What all share that work on the tasks of a call: the ledger, and what the speech service is told. */
export class TaskDesk {
  readonly ledger = new CallTaskLedger()
  readonly toolCalls: ToolCalls
  readonly progress: ProgressThrottle
  features: ReadonlySet<CallServerFeature> = new Set()
  /** The run of each task that has one. */
  readonly runs = new Map<number, string>()
  /** Tasks whose run was aborted because they were taken back. */
  readonly aborted = new Set<number>()
  /** The task whose run was active last. */
  currentTask: number | undefined
  /** The task whose turn reads the messages of the call. */
  ownTask: number | undefined
  #isClosed = false

  constructor(
    readonly io: CallCoordinatorIo,
    clock: Clock,
    progressIntervalMs: number,
  ) {
    this.toolCalls = new ToolCalls({
      live: this.isLive,
      toolResult: (callId, text, status) => io.toolResult(callId, text, status),
      cue: (task, code) => {
        this.trace('cue', { task, code })
        quietly(() => io.resultCue(task, code))
      },
    })
    const listener = {
      onSend: () => this.sendLedger(),
      onUpdate: (task: number, { step }: { step?: string }) => this.ledger.step(task, step),
    }
    this.progress = new ProgressThrottle(listener, clock, progressIntervalMs)
  }

  isLive = () => !this.#isClosed && this.io.live()

  signal(message: CallTaskMessage) {
    if (this.isLive()) this.io.signal(message)
  }

  trace(event: string, values: CallTraceValues) {
    quietly(() => this.io.trace(event, definedFields(values)))
  }

  sendLedger() {
    const entries = callLedgerEntries(this.ledger.entries(), this.progress.progress, this.features)
    this.signal({ t: 'ledger', entries })
  }

  /** The running task whose turn has taken in the message of this one. */
  turnAround = (task: number) =>
    [this.currentTask, this.ownTask].find((other) => other !== task && this.isRunning(other))

  isRunning = (task: number | undefined) => this.ledger.byTask(task)?.status === 'running'

  runningWith = (deliveryIds: Iterable<string>) =>
    [...deliveryIds].flatMap((id) => {
      const entry = this.ledger.byDeliveryId(id)
      return entry?.status === 'running' ? entry : []
    })

  /** Whether that was news. */
  markRead(deliveryIds: Iterable<string>): boolean {
    let isNews = false
    for (const id of deliveryIds) {
      const entry = this.ledger.byDeliveryId(id)
      if (entry?.status === 'running' && entry.delivery !== 'read') {
        this.ledger.deliver(entry.task, 'read')
        isNews = true
      }
      const withdrawn = this.ledger.byTask(entry?.withdraws)
      if (withdrawn && withdrawn.withdrawTold !== 'read') {
        this.ledger.withdrawTold(withdrawn.task, 'read')
        isNews = true
      }
    }
    return isNews
  }

  /** Messages that a turn had taken in and left unread are queued again. */
  requeue({ read, requeued, seen }: DeliveryReads, turn?: number) {
    const back = this.ledger.entries().filter(({ status, started, deliveryId, into, delivery }) => {
      if (status !== 'running' || started || !deliveryId || read.has(deliveryId)) return false
      const wasFolded = turn !== undefined && into === turn && delivery !== 'queued'
      return wasFolded || seen?.has(deliveryId) || requeued.has(deliveryId)
    })
    if (!back.length) return
    for (const { task } of back) this.ledger.requeue(task)
    this.trace('requeued', { task: turn, requeued: back.length })
    this.sendLedger()
  }

  /** The answer of one task answers others as well; tells how many. */
  cover(entries: readonly CallTaskEntry[], by: number, answer: string, outcome: CallTaskOutcome): number {
    const covered = entries.filter(({ task, status }) => task !== by && status === 'running')
    for (const entry of covered) {
      this.ledger.cover(entry.task, by, answer, outcome)
      this.ledger.announced(entry.task)
      this.progress.end(entry.task)
      const status = this.features.has('covered') ? 'covered' : outcome
      this.toolCalls.answer(entry.callId, coveredText(entry, by, outcome), status)
    }
    return covered.length
  }

  /** Nobody has read the task's message, and nobody will. */
  closeWithdrawn(entry: CallTaskEntry) {
    this.ledger.withdraw(entry.task)
    this.progress.end(entry.task)
    if (this.currentTask === entry.task) this.currentTask = undefined
    this.answerWithdrawn(entry)
  }

  answerWithdrawn(entry: CallTaskEntry) {
    const status = this.features.has('withdraw') ? 'withdrawn' : 'failed'
    this.toolCalls.answer(entry.callId, withdrawnText(entry), status)
  }

  answerFinished({ task, callId }: CallTaskEntry, answer: string, outcome: CallTaskOutcome) {
    if (this.toolCalls.answer(callId, answer, outcome)) {
      this.toolCalls.cueWhenAcknowledged(callId!, { task, outcome })
    }
  }

  /** Lets the service say a result that it hasn't asked for. */
  announce({ task, summary }: CallTaskEntry, text: string, outcome: CallTaskOutcome) {
    this.ledger.announced(task)
    this.signal({ t: 'announce', task, text, summary, outcome })
    if (this.features.size) this.toolCalls.cue({ task, outcome })
  }

  close() {
    if (this.#isClosed) return
    this.#isClosed = true
    for (const runId of this.runs.values()) quietly(() => this.io.abort(runId))
    this.runs.clear()
    this.toolCalls.close()
    this.progress.close()
  }
}
