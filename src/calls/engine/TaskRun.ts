/*
 * Follows one run of a task from its request until its outcome can be told. Events feed the
 * progress, the answer and the sets of messages read, and delivery records among them say whether
 * the message was placed in the session for a later result to answer. When the run ends, follow
 * leaves such a task open, holds the end back while a withdrawal is being settled, or finishes the
 * task. The ledger entry is shared, so a notice or another run may have ended the task meanwhile,
 * and its status is checked again at the end.
 */
import { errorMessage, isUnconfirmed } from '#relay/errors.ts'
import { isRecord } from '#shared/records.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { clipCallResult } from './callQuestion.ts'
import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'
import type { CallTaskRunRequest } from './coordinatorIo.ts'
import { ranAfterWithdrawText, unansweredText, unconfirmedText } from './coordinatorTexts.ts'
import { type CallDeliveryRecord, isCallDeliveryId, parseCallDeliveryRecord } from './deliveryRecords.ts'
import { isModelOutput, isRunActivity, isRunEvent, type RunEvent } from './runEvents.ts'
import { TaskAnswerCollector } from './TaskAnswerCollector.ts'
import type { TaskDesk } from './TaskDesk.ts'
import type { TaskWithdrawals } from './TaskWithdrawals.ts'
import { callAnswerOutcome, interruptedText, toolResultFallbackText } from './taskTexts.ts'

/** How a run ended: with a result, if the computer gives one, or with an error's text. */
interface RunEnd {
  result?: unknown
  thrown?: string
}

type Placed = Extract<CallDeliveryRecord, { kind: 'inserted' | 'queued' }>

/** The run that works on a task or only carries its message into the session, followed up to its end. */
export class TaskRun {
  readonly #answer = new TaskAnswerCollector()
  /**
   * read holds what this run answers, seen what was put into its turn, requeued what went back to
   * the queue. They tell desk.requeue which messages to put back, and there read wins over the
   * other two.
   */
  readonly #reads = { read: new Set<string>(), seen: new Set<string>(), requeued: new Set<string>() }
  /** Where the message went; whatever answers it comes after this run. */
  readonly #placed = new Set<Placed['kind']>()
  /** The computer takes the run for a message of a call. */
  #isTagged = false
  #hasBegun = false
  #hasOutput = false
  #wasAborted = false
  #ranWithdrawn = false
  /** Somebody took the message back before it was read. */
  #isTakenBack = false

  constructor(
    private readonly desk: TaskDesk,
    private readonly withdrawals: TaskWithdrawals,
    private readonly entry: CallTaskEntry,
  ) {}

  async follow(request: CallTaskRunRequest) {
    const { desk, withdrawals, entry } = this
    const { task } = entry
    desk.runs.set(task, request.runId)
    desk.toolCalls.reopen(entry.callId)
    const end = await this.#run(request)
    desk.runs.delete(task)
    if (desk.currentTask === task) desk.currentTask = undefined
    desk.progress.end(task)
    // Such a run has just carried the message, so its end is no answer to the task.
    if (this.#placed.size) return this.#leave(end)
    const isOpen = entry.status === 'running' && !desk.aborted.has(task)
    if (!isOpen || !withdrawals.isPending(task)) return this.#finish(end, this.#ranWithdrawn)
    const code = this.#isTakenBack ? 'gate' : end.thrown === undefined ? undefined : 'error'
    desk.trace('withdraw.parked', { task, code })
    // Worked out now, for the entry may be withdrawn by the time the parked end is taken up.
    // Output counts as work done, so a good result is then announced instead of dropped, unless
    // the message was taken back unread.
    const ran = this.#ranWithdrawn || (this.#hasOutput && !this.#isTakenBack)
    withdrawals.park(task, () => this.#finish(end, ran))
  }

  /**
   * A failed run doesn't reject: its error becomes text, and an unconfirmed one gets
   * unansweredText. The result may carry a delivery record just as the events do.
   */
  async #run(request: CallTaskRunRequest): Promise<RunEnd> {
    try {
      const result = await this.desk.io.run(request, (event) => isRunEvent(event) && this.#hear(event))
      this.#readDelivery(result)
      return { result }
    } catch (error) {
      return { thrown: isUnconfirmed(error) ? unansweredText : errorMessage(error) }
    }
  }

  #hear(event: RunEvent) {
    const { desk, entry } = this
    // Comes first, since #begin must already know that the message was placed and not report it as
    // started.
    this.#readDelivery(event)
    if (isRunActivity(event)) this.#begin()
    const { id } = event.type === 'user-inserted' && isRecord(event.message) ? event.message : event
    if (isCallDeliveryId(id)) {
      if (event.type === 'user-inserted') this.#reads.seen.add(id)
      // Marks the message in the ledger but doesn't add it to #reads, so this alone doesn't let
      // the run's answer cover it.
      if (event.type === 'delivery-consumed' && id !== entry.deliveryId) this.#markRead([id])
    }
    this.#hasOutput ||= isModelOutput(event)
    this.#wasAborted ||= event.type === 'aborted'
    desk.progress.push(entry.task, event)
    this.#answer.push(event)
    if (event.type === 'call-waiting') desk.signal({ t: 'taskWaiting', callId: entry.callId! })
  }

  #begin() {
    const { desk, entry } = this
    // A withdrawn task isn't marked as started; the run's activity is remembered instead, because
    // a result it still brings has to be announced.
    if (entry.status === 'withdrawn') {
      if (!this.#ranWithdrawn) desk.trace('withdrawn.ran', { task: entry.task })
      this.#ranWithdrawn = true
      return
    }
    desk.ledger.start(entry.task)
    desk.currentTask = entry.task
    // Activity comes many times, but the start is told once, and not for a message that was placed
    // in the session.
    if (!entry.deliveryId || this.#hasBegun || this.#placed.size) return
    this.#hasBegun = true
    this.#tellDelivery('started')
    if (entry.withdraws === undefined) return
    desk.ledger.withdrawTold(entry.withdraws, 'read')
    desk.sendLedger()
  }

  #readDelivery(value: unknown) {
    const { entry } = this
    const record = entry.deliveryId ? parseCallDeliveryRecord(value) : undefined
    if (!record) return
    // Even a record about another message will do; without any, #finish treats the delivery as
    // unmarked.
    this.#isTagged = true
    if (record.kind === 'inserted' || record.kind === 'queued') {
      if (record.id === entry.deliveryId && !this.#placed.has(record.kind)) this.#place(record)
      return
    }
    if (record.kind === 'read') {
      for (const id of record.ids) this.#reads.read.add(id)
      for (const id of record.requeued ?? []) this.#reads.requeued.add(id)
      this.#markRead(record.ids)
    }
    // A read record can name a withdrawn message, too. Without such an id the value can't equal
    // the delivery id, which is set here.
    const takenBack = record.kind === 'withdrawn' ? record.id : record.kind === 'read' && record.withdrawn
    if (takenBack !== entry.deliveryId || this.#isTakenBack) return
    this.#isTakenBack = true
    this.desk.trace('withdraw.gate', { task: entry.task })
    this.withdrawals.confirm(entry.task)
  }

  #markRead(ids: readonly string[]) {
    if (this.desk.markRead(ids)) this.desk.sendLedger()
  }

  #place(record: Placed) {
    const { desk, entry } = this
    const { task } = entry
    // Noted even if the task has ended or been answered, because follow must leave such a run
    // without finishing the task.
    this.#placed.add(record.kind)
    if (entry.status !== 'running' || desk.toolCalls.isAnswered(entry.callId)) {
      return desk.trace('delivery.stale', { task, delivery: record.kind })
    }
    if (record.kind === 'queued') {
      desk.ledger.deliver(task, 'queued')
      this.#tellDelivery('queued', { ahead: record.ahead })
    } else {
      // If task 1 is active when the message of task 2 is folded in, into is 1. Should task 1 end
      // without having read it, its requeue finds task 2 by that number and puts it back.
      const into = desk.turnAround(task)
      desk.ledger.deliver(task, record.consumed ? 'read' : 'folded', into)
      this.#tellDelivery('folded', { into })
    }
    desk.sendLedger()
  }

  #tellDelivery(state: 'folded' | 'queued' | 'started', where: { into?: number; ahead?: number } = {}) {
    const { desk, entry } = this
    const { task, callId, withdraws } = entry
    const { into, ahead } = where
    desk.signal({
      t: 'taskDelivery',
      callId: callId!,
      task,
      state,
      ...(into !== undefined && { into }),
      ...(ahead !== undefined && { ahead }),
    })
    if (withdraws !== undefined) desk.ledger.withdrawTold(withdraws, 'unread')
    desk.trace('delivery', { task, delivery: state === 'folded' ? 'inserted' : state, into, ahead })
  }

  /** The message stays in the session, and a later result answers it. */
  #leave({ thrown }: RunEnd) {
    const { desk, entry } = this
    const { task } = entry
    desk.aborted.delete(task)
    desk.trace('delivery.pending', {
      task,
      delivery: this.#placed.has('queued') ? 'queued' : 'inserted',
      code: thrown === undefined ? undefined : 'error',
    })
    const { read, requeued } = this.#reads
    if (requeued.size) desk.requeue({ read, requeued })
    // A pending withdrawal settles the task itself; without one it is closed here, or it would
    // stay in the ledger as running.
    if (!this.#isTakenBack || entry.status !== 'running' || this.withdrawals.isPending(task)) return
    desk.closeWithdrawn(entry)
    desk.sendLedger()
  }

  #finish({ result, thrown }: RunEnd, ranWithdrawn: boolean) {
    const { desk, entry } = this
    const { task } = entry
    if (desk.aborted.delete(task)) {
      desk.answerWithdrawn(entry)
      desk.trace('withdraw.closed', { task })
      return desk.requeue(this.#reads, task)
    }
    if (this.#isTakenBack) {
      if (entry.status === 'running') desk.closeWithdrawn(entry)
      return this.#close('gate')
    }
    // A thrown error outranks a failure in the result, and that outranks a mere abort. The
    // collected answer is used when there is none of them.
    const failure = toolResultFallbackText(result) || (this.#wasAborted ? interruptedText : undefined)
    const trouble = thrown ?? failure
    const answer = trouble ?? this.#answer.finalText()
    const outcome = callAnswerOutcome(answer, trouble === undefined ? 'done' : 'failed')
    if (entry.status === 'withdrawn') {
      if (ranWithdrawn && trouble === undefined) return this.#announceWithdrawn(answer, outcome)
      return this.#close(ranWithdrawn ? (thrown === undefined ? 'stopped' : 'error') : undefined)
    }
    const wasTold = entry.status !== 'running'
    // Another result has already ended the task, so a late failure isn't told. A late success goes
    // on and can still cover what this run has read.
    if (wasTold && outcome === 'failed') {
      desk.requeue(this.#reads, task)
      return desk.sendLedger()
    }
    if (entry.deliveryId && !this.#isTagged) {
      // An empty answer doesn't show that the message was taken, so unconfirmedText stands in for
      // it.
      const isAnswered = !isBlank(answer)
      desk.trace('delivery.unmarked', { task, code: isAnswered ? 'answered' : undefined })
      return this.#tellAnswer(isAnswered ? answer : unconfirmedText, outcome)
    }
    this.#tellAnswer(answer, outcome)
  }

  /** A task that was taken back has ended without anything to tell. */
  #close(code: string | undefined) {
    const { desk, entry } = this
    desk.trace('withdraw.closed', { task: entry.task, code })
    desk.requeue(this.#reads, entry.task)
    desk.sendLedger()
  }

  #announceWithdrawn(answer: string, outcome: CallTaskOutcome) {
    const { desk, entry } = this
    const { task } = entry
    // The ledger keeps the whole answer, while the text to be said is clipped.
    desk.ledger.ranAfterWithdraw(task, outcome, answer)
    const covered = this.#coverRead(answer, outcome)
    desk.requeue(this.#reads, task)
    desk.trace('withdrawn.ran.result', { task, code: outcome, covered: covered || undefined })
    desk.announce(entry, clipCallResult(ranAfterWithdrawText(entry, outcome, answer)), outcome)
    desk.sendLedger()
  }

  #tellAnswer(answer: string, outcome: CallTaskOutcome) {
    const { desk, entry } = this
    const { task, withdraws, deliveryId } = entry
    desk.ledger.finish(task, outcome, answer)
    desk.ledger.announced(task)
    if (withdraws !== undefined && deliveryId && this.#reads.read.has(deliveryId)) {
      desk.ledger.withdrawTold(withdraws, 'read')
    }
    // Comes before requeue, so that tasks answered here have ended and aren't put back.
    const covered = this.#coverRead(answer, outcome)
    if (covered) desk.trace('covered', { task, covered })
    desk.requeue(this.#reads, task)
    desk.answerFinished(entry, answer, outcome)
    desk.sendLedger()
  }

  /** Whatever else was read in this run is answered by it. */
  #coverRead = (answer: string, outcome: CallTaskOutcome) =>
    this.desk.cover(this.desk.runningWith(this.#reads.read), this.entry.task, answer, outcome)
}
