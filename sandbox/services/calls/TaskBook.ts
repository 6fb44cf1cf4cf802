/*
 * Records the tool calls of one phone call and holds the phone's messages against them, throwing a
 * `ShapeError` where they contradict it. `ask` has to enter a call first; acceptance, delivery,
 * waiting and answer then look it up by its `callId`. Acceptances and announcements share
 * `#lastTask`, which never goes down. The features given at the start decide which messages and
 * statuses are allowed.
 */
import { ShapeError } from '../../core/shape.ts'
import type { LedgerEntry, PhoneMessages } from './phoneMessages.ts'

/**
 * The optional fields tell how far a call has come: `task` and `summary` arrive with the
 * acceptance, `result` with the answer.
 */
interface ToolCall {
  callId: string
  name: string
  given: string | Record<string, unknown>
  task?: number
  summary?: string
  deliveries: string[]
  isWaiting?: true
  result?: { text: string; status: string }
}

/** What the service has asked the phone to do, and what it knows of it. Refuses what can't follow from that. */
export class TaskBook {
  readonly calls: ToolCall[] = []
  readonly announced: PhoneMessages['announce'][] = []
  ledger: readonly LedgerEntry[] = []
  #lastTask = 0

  constructor(private readonly features: readonly string[]) {}

  ask(callId: string, name: string, given: ToolCall['given']) {
    this.calls.push({ callId, name, given, deliveries: [] })
  }

  accept({ callId, task, summary }: PhoneMessages['taskAccepted']) {
    const call = this.#find(callId)
    if (call.task) throw new ShapeError(`taskAccepted names ${callId} a second time`)
    // Numbers may skip but must rise: after 4, task 6 is fine, and 5 is then refused.
    if (task <= this.#lastTask) throw new ShapeError(`task ${task} comes after ${this.#lastTask}`)
    this.#lastTask = task
    Object.assign(call, { task, summary })
  }

  deliver({ callId, task, state, into, ahead }: PhoneMessages['taskDelivery']) {
    this.#need('delivery', 'taskDelivery')
    const call = this.#find(callId)
    // Before the acceptance `call.task` is undefined, so a delivery that comes too early fails
    // here as well.
    if (call.task !== task) throw new ShapeError(`taskDelivery says that ${callId} is task ${task}`)
    if (into && state !== 'folded') throw new ShapeError(`taskDelivery "${state}" has no "into"`)
    // Compared with undefined, so that an `ahead` of 0 is checked too.
    if (ahead !== undefined && state !== 'queued')
      throw new ShapeError(`taskDelivery "${state}" has no "ahead"`)
    call.deliveries.push(state)
  }

  wait(callId: string) {
    this.#find(callId).isWaiting = true
  }

  setLedger(entries: readonly LedgerEntry[]) {
    const isForDelivery = ({
      status,
      delivery,
      into,
      about,
      coveredBy,
      withdraws,
      withdrawTold,
    }: LedgerEntry) =>
      status === 'withdrawn' || delivery || into || about || coveredBy || withdraws || withdrawTold
    if (entries.some(isForDelivery)) this.#need('delivery', 'a ledger with deliveries')
    // Equal numbers fail as well: 1, 3, 3 is refused at the third entry. An empty ledger passes. A
    // refused one leaves the former ledger in place, as the assignment comes last.
    if (entries.some(({ task }, i) => i > 0 && task <= entries[i - 1]!.task))
      throw new ShapeError('the ledger is not in the order of its tasks')
    this.ledger = entries
  }

  /** Keeps the answer to a tool call; returns the number of its task, where it became one. */
  answer({ callId, text, status }: PhoneMessages['toolResult']) {
    if (status === 'withdrawn') this.#need('withdraw', 'the status "withdrawn"')
    if (status === 'covered') this.#need('covered', 'the status "covered"')
    const call = this.#find(callId)
    if (call.result) throw new ShapeError(`${callId} was answered before`)
    call.result = { text, status }
    // Undefined when the call was answered without ever being accepted as a task.
    return call.task
  }

  announce(news: PhoneMessages['announce']) {
    // News may be about an older task: with 5 as the last number, news of task 3 leaves it at 5.
    this.#lastTask = Math.max(this.#lastTask, news.task)
    this.announced.push(news)
  }

  /** The newest task that nobody has answered yet. */
  get open() {
    // Calls without a task number are passed over, answered or not.
    return this.calls.findLast(({ task, result }) => task && !result)
  }

  #find(callId: string) {
    const call = this.calls.find((candidate) => candidate.callId === callId)
    if (!call) throw new ShapeError(`there is no tool call ${callId}`)
    return call
  }

  #need(feature: string, what: string) {
    if (!this.features.includes(feature)) throw new ShapeError(`${what} needs the feature "${feature}"`)
  }
}
