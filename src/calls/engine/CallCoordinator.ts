/*
 * Files what a speech service asks for in a call as numbered tasks, starts the run or message that
 * works on them, and answers the requests once an outcome is known. ask and withdraw come in under
 * a request's id and take one of two roads: a message delivered into the session or, with an older
 * computer, a run or an insertion. announce and read come from the session and find their tasks by
 * delivery id. All share one TaskDesk with the runs; hanging up closes it, which aborts the runs
 * and stops its signals.
 */
import { type Clock, monotonicClock } from '#platform/clock.ts'
import { isUnconfirmed } from '#relay/errors.ts'
import type { CallServerFeature } from '#shared/calls/callFeatures.ts'
import { capCallIds } from '#shared/calls/callNotices.ts'
import { definedFields } from '#shared/definedFields.ts'
import { quietly } from '#shared/Listeners.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'
import type { CallCoordinatorIo } from './coordinatorIo.ts'
import {
  abortedText,
  emptyWishText,
  followUpInsertedText,
  unansweredText,
  wishInsertedText,
} from './coordinatorTexts.ts'
import { callDeliveryId, isCallDeliveryId } from './deliveryRecords.ts'
import { unannouncedTasksText } from './ledgerTexts.ts'
import { type DeliveryReads, TaskDesk } from './TaskDesk.ts'
import { TaskRun } from './TaskRun.ts'
import { TaskWithdrawals } from './TaskWithdrawals.ts'
import { callAnnounceText, callAnswerOutcome } from './taskTexts.ts'
import { callWithdrawDecision, type HostAnswer, type WithdrawDecision } from './withdrawDecision.ts'

interface CallCoordinatorOptions {
  withdrawTimeoutMs?: number
  progressIntervalMs?: number
  clock?: Clock
}

/**
 * Turns what the user asks for in a call into tasks of the assistant's session, and tells the speech service what
 * becomes of them. A computer that takes the messages of a call decides itself which turn works on each; an older
 * one gets a run for every task.
 */
export class CallCoordinator {
  readonly #desk: TaskDesk
  readonly #withdrawals: TaskWithdrawals

  constructor(
    private readonly callId: string,
    private readonly io: CallCoordinatorIo,
    options: CallCoordinatorOptions = {},
  ) {
    const { withdrawTimeoutMs = 8000, progressIntervalMs = 10_000, clock = monotonicClock } = options
    this.#desk = new TaskDesk(io, clock, progressIntervalMs)
    this.#withdrawals = new TaskWithdrawals(this.#desk, clock, withdrawTimeoutMs)
  }

  /**
   * Replaces the whole set. takesDelivery reads it afresh, so a change affects the road of later
   * requests.
   */
  setFeatures(features: ReadonlySet<CallServerFeature>) {
    this.#desk.features = features
  }

  takesDelivery = () => this.#desk.features.has('delivery') && this.io.hostTakesDelivery()

  /** How many requests of the speech service wait. */
  openCalls = () => this.#desk.toolCalls.openCount()

  /** What the call's record says of tasks whose end nobody has heard. */
  record = () => unannouncedTasksText(this.#desk.ledger.unannounced())

  ack = (callId: string) => this.#desk.toolCalls.acknowledge(callId)

  hangUp = () => this.#desk.close()

  /**
   * Resolves when the run that took the request has ended, not when the task is accepted. A blank
   * question gets an empty failed answer and no place in the ledger.
   */
  async ask(callId: string, question: string, about?: number) {
    const { toolCalls } = this.#desk
    if (!this.#desk.isLive() || !toolCalls.take(callId)) return
    if (isBlank(question)) toolCalls.answer(callId, '', 'failed')
    else if (this.takesDelivery()) await this.#deliver(callId, question, { about })
    else await this.#runAlone(callId, question, about)
  }

  /**
   * Waits out an earlier withdrawal of the same task, decides, asks the computer if need be, and
   * then acts. The wish has a call id of its own, apart from that of the task it takes back.
   */
  async withdraw(callId: string, task: number | undefined, message: string) {
    const desk = this.#desk
    if (!desk.isLive() || !desk.toolCalls.take(callId)) return
    // Of several that wait, only the first may ask the computer again.
    while (task !== undefined && this.#withdrawals.isPending(task)) await this.#withdrawals.untilOver(task)
    if (!desk.isLive()) return
    const entry = desk.ledger.byTask(task)
    const decision = this.#decide(task, entry)
    if (decision.act === 'ask') {
      const answered = await this.#askHost(decision.entry)
      if (desk.isLive()) await this.#act(callId, answered, message)
      return
    }
    const road = entry?.deliveryId ? 'deliver' : 'old-host'
    desk.trace('withdraw', { task: task ?? 0, withdraw: decision.act === 'tell' ? 'fact' : road })
    await this.#act(callId, decision, message)
  }

  /** A finished result in the call's session, which may answer several of its tasks or none. */
  announce = (
    key: string,
    text: string,
    outcome: CallTaskOutcome,
    callIds?: readonly string[],
    requeuedIds?: readonly string[],
  ) => {
    const desk = this.#desk
    if (!key || !text || !desk.isLive()) return
    const named = this.#deliveryIds(callIds, 'announce.clipped')
    // The key comes first, and an id listed twice counts once. With the key of task 3 and callIds
    // of tasks 2 and 3, the order is 3, 2: if both run, task 3 is finished and task 2 covered by
    // it.
    const read = new Set(isCallDeliveryId(key) ? [key, ...named] : named)
    const requeued = new Set(this.#deliveryIds(requeuedIds))
    const running = desk.runningWith(read)
    if (running.length) {
      const told = callAnswerOutcome(text, outcome)
      // A failure that comes while one of these tasks is being withdrawn is held back, and
      // announce then runs again from its start. The ledger hasn't been changed by then, so the
      // second pass judges the tasks as the withdrawal left them.
      const asked = told === 'failed' && running.find(({ task }) => this.#withdrawals.isPending(task))
      if (!asked) return this.#finishTogether(running, { read, requeued }, text, told)
      desk.trace('withdraw.parked', { task: asked.task, code: 'announce' })
      this.#withdrawals.park(asked.task, () => this.announce(key, text, outcome, callIds, requeuedIds))
      return
    }
    if (requeued.size) desk.requeue({ read, requeued })
    // None of these tasks is running any more, so a match means that the matter is settled, and
    // the late result is dropped.
    const matched = [...read].flatMap((id) => desk.ledger.byDeliveryId(id) ?? [])
    if (matched.length) {
      const withdrawn = matched.find(({ status }) => status === 'withdrawn')
      if (withdrawn) desk.trace('withdraw.closed', { task: withdrawn.task, code: 'announce' })
      else desk.trace('announce.duplicate', { task: matched[0]!.task })
      return
    }
    // The ledger keeps the key for the whole call: a second result under the same key gets no
    // entry and ends here.
    const entry = desk.ledger.acceptResult(text, key)
    if (!entry) return
    desk.ledger.finish(entry.task, outcome, text)
    desk.announce(entry, callAnnounceText(text, outcome), outcome)
  }

  /** One result ends the first of these tasks and covers the others. */
  #finishTogether(
    entries: readonly CallTaskEntry[],
    reads: DeliveryReads,
    text: string,
    outcome: CallTaskOutcome,
  ) {
    const desk = this.#desk
    const first = entries[0]!
    const { task } = first
    // Has to come before finish: the ledger changes the delivery of a running task only, so the
    // first one could no longer be marked read.
    desk.markRead(reads.read)
    desk.ledger.finish(task, outcome, text)
    desk.ledger.announced(task)
    desk.progress.end(task)
    const covered = desk.cover(entries, task, text, outcome)
    // Passing the task as the turn puts back messages that were folded into it and that this
    // result hasn't read. Covered tasks have ended by now and are left out.
    desk.requeue(reads, task)
    desk.trace('announce.matched', { task, covered })
    desk.answerFinished(first, text, outcome)
    desk.sendLedger()
  }

  /** The session has read messages of the call, or put some back into its queue. */
  read = (
    callIds: readonly string[],
    { own, requeued: requeuedIds }: { own?: true; requeued?: readonly string[] } = {},
  ) => {
    const desk = this.#desk
    if (!desk.isLive()) return
    const read = new Set(this.#deliveryIds(callIds, 'read.clipped'))
    const requeued = new Set(this.#deliveryIds(requeuedIds))
    if (requeued.size) desk.requeue({ read, requeued })
    const running = desk.runningWith(read)
    const [first] = running
    if (!first) return
    const isNews = desk.markRead(read)
    // A read message counts as work begun. From here on a withdrawal can't abort its task and
    // requeue leaves it alone, as both need a task that hasn't started.
    const begun = running.filter(({ started }) => !started)
    for (const { task } of begun) desk.ledger.start(task)
    const [firstId] = read
    // The first id must belong to the first running task. With ids of tasks 1 and 2 and task 1
    // already finished, first is task 2 but firstId is that of task 1, so ownTask stays as it is.
    if (own && first.deliveryId === firstId && !desk.isRunning(desk.ownTask)) desk.ownTask = first.task
    desk.trace('read', { task: first.task, read: running.length, code: own && 'own' })
    if (isNews || begun.length) desk.sendLedger()
  }

  #deliveryIds(ids: readonly string[] | undefined, clippedEvent?: string) {
    // The cap comes before the filter, so ids that aren't delivery ids use up room, too.
    const capped = capCallIds(ids)
    if (capped.dropped && clippedEvent) this.#desk.trace(clippedEvent, { dropped: capped.dropped })
    return capped.ids.filter(isCallDeliveryId)
  }

  /** Sends the request into the session as a message, for the computer to decide which turn takes it. */
  async #deliver(callId: string, question: string, concern: { about?: number; withdraws?: number }) {
    // The same id goes into the ledger and onto the message, which is how later records, reads and
    // results find their task.
    const deliveryId = callDeliveryId(this.callId, callId)
    const entry = this.#accept(question, { callId, deliveryId, ...concern })
    const prompt = this.io.prompt(question, { task: entry.task, ...definedFields(concern) })
    const request = {
      runId: this.io.newId(),
      prompt,
      callDelivery: true,
      clientMessageId: deliveryId,
    } as const
    await new TaskRun(this.#desk, this.#withdrawals, entry).follow(request)
  }

  async #runAlone(callId: string, question: string, about?: number) {
    const desk = this.#desk
    const concerned = desk.ledger.byTask(about)
    if (concerned?.status === 'running' && concerned.callId && concerned.started && this.io.legacyInsert) {
      const isInserted = await this.#insert(question)
      if (!desk.isLive()) return
      if (isInserted) {
        desk.ledger.rename(concerned.task, question)
        desk.sendLedger()
        desk.toolCalls.answer(callId, followUpInsertedText(concerned.task), 'done')
        return
      }
      // Nobody knows whether the text got in, so no run is started: it could do the same work
      // twice. A plain false falls through to a run of its own.
      if (isInserted === undefined) {
        desk.toolCalls.answer(callId, unansweredText, 'failed')
        return
      }
    }
    const entry = this.#accept(question, { callId })
    const request = { runId: this.io.newId(), prompt: this.io.prompt(question) }
    await new TaskRun(desk, this.#withdrawals, entry).follow(request)
  }

  #accept(
    question: string,
    origin: { callId: string; deliveryId?: string; about?: number; withdraws?: number },
  ) {
    const desk = this.#desk
    // follow registers the task's run later, so this counts other runs alone: with one under way
    // the size is 1 and the task is reported as queued. A delivered message learns its place
    // through taskDelivery instead.
    const isQueued = !origin.deliveryId && desk.runs.size > 0
    const entry = desk.ledger.accept(question, origin)
    const { task, summary } = entry
    desk.signal({
      t: 'taskAccepted',
      callId: origin.callId,
      task,
      summary,
      ...(isQueued && { queued: true }),
    })
    desk.sendLedger()
    return entry
  }

  /** Undefined when nobody knows. */
  async #insert(text: string): Promise<boolean | undefined> {
    try {
      // Without legacyInsert the call yields undefined, which the comparison turns into false;
      // undefined is kept for an unconfirmed error.
      return (await this.io.legacyInsert?.(text, this.io.newId())) === true
    } catch (error) {
      return isUnconfirmed(error) ? undefined : false
    }
  }

  #decide(task: number | undefined, entry: CallTaskEntry | undefined, answer?: HostAnswer): WithdrawDecision {
    return callWithdrawDecision({
      task,
      entry,
      answer,
      isDelivered: this.takesDelivery() && entry?.deliveryId !== undefined,
      canAbort: entry !== undefined && this.#desk.runs.has(entry.task) && !entry.started,
      canInsert: this.io.legacyInsert !== undefined && entry?.started === true,
    })
  }

  #askHost = (entry: CallTaskEntry) =>
    this.#withdrawals.ask(entry, (answer) => {
      // Closing the task here answers its original request as withdrawn, apart from the answer
      // that #act gives to the wish.
      const decision = this.#decide(entry.task, entry, answer)
      if (decision.act === 'tell' && decision.isTakenBack) {
        this.#desk.closeWithdrawn(entry)
        this.#desk.sendLedger()
      }
      return decision
    })

  async #act(callId: string, decision: WithdrawDecision, message: string) {
    const desk = this.#desk
    if (decision.act === 'tell') {
      desk.toolCalls.answer(callId, decision.text, 'done')
      return
    }
    const { act, entry } = decision
    const { task } = entry
    if (act === 'abort') {
      // Marked before the abort, so that the run finds the mark however soon it ends and answers
      // its request as withdrawn. quietly keeps an error of the abort from costing the answer
      // below.
      desk.aborted.add(task)
      desk.ledger.withdraw(task)
      desk.sendLedger()
      quietly(() => this.io.abort(desk.runs.get(task)!))
      desk.toolCalls.answer(callId, abortedText(task), 'done')
    } else if (isBlank(message)) {
      desk.trace('withdraw.empty', { task })
      desk.toolCalls.answer(callId, emptyWishText(entry), 'done')
    } else if (act === 'insert') {
      const isInserted = await this.#insert(message)
      // The task stays running, for the wish has only been put into the session. An unknown
      // outcome is told like a failed insertion.
      if (isInserted) desk.ledger.withdrawTold(task, 'unread')
      desk.sendLedger()
      desk.toolCalls.answer(callId, wishInsertedText(task, isInserted === true), 'done')
    } else if (this.takesDelivery()) await this.#deliver(callId, message, { withdraws: task })
    else await this.#runAlone(callId, message)
  }
}
