import { definedFields } from '#shared/definedFields.ts'
import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'
import { callTaskSummary } from './taskTexts.ts'

type Origin = Pick<CallTaskEntry, 'callId' | 'deliveryId' | 'about' | 'withdraws'>

/**
 * All that was taken up in a call, in its order. What the computer says comes late, twice or in any order, so each
 * change asks first whether the task can still take it; one for an unknown task does nothing.
 */
export class CallTaskLedger {
  readonly #entries: CallTaskEntry[] = []
  readonly #keys = new Set<string>()

  entries = (): readonly CallTaskEntry[] => this.#entries

  unannounced = () => this.#entries.filter(({ announced }) => !announced)

  byTask = (task: number | undefined) => this.#entries.find((entry) => entry.task === task)

  byDeliveryId = (id: string) => this.#entries.find(({ deliveryId }) => deliveryId === id)

  accept(text: string, origin: Origin): CallTaskEntry {
    return this.#add(text, origin)
  }

  /** A result that nobody in the call has asked for; the same one is taken once. */
  acceptResult(text: string, key: string): CallTaskEntry | undefined {
    if (this.#keys.has(key)) return undefined
    this.#keys.add(key)
    return this.#add(text, { key })
  }

  #add(text: string, origin: Origin & Pick<CallTaskEntry, 'key'>) {
    const entry: CallTaskEntry = {
      task: this.#entries.length + 1,
      summary: callTaskSummary(text),
      status: 'running',
      ...definedFields(origin),
      started: false,
      announced: false,
    }
    this.#entries.push(entry)
    return entry
  }

  deliver(task: number, delivery: 'queued' | 'folded' | 'read', into?: number) {
    const entry = this.#running(task)
    if (!entry || (entry.delivery === 'read' && delivery !== 'read')) return
    entry.delivery = delivery
    if (into !== undefined && into !== task) entry.into = into
  }

  withdraw(task: number) {
    const entry = this.#running(task)
    if (entry) entry.status = 'withdrawn'
  }

  /** The answer to another task answers this one, too. */
  cover(task: number, byTask: number, result: string | undefined, outcome: CallTaskOutcome = 'done') {
    const entry = this.#running(task)
    if (!entry || task === byTask) return
    Object.assign(
      entry,
      { status: outcome, coveredBy: byTask, delivery: 'read' },
      result !== undefined && { result },
    )
  }

  /** A message that takes the task back has reached the session, or has been read there. */
  withdrawTold(task: number, told: 'unread' | 'read') {
    const entry = this.byTask(task)
    if (entry && entry.withdrawTold !== 'read') entry.withdrawTold = told
  }

  requeue(task: number) {
    const entry = this.#running(task)
    if (!entry || entry.started) return
    entry.delivery = 'queued'
    delete entry.into
  }

  /** The task was taken back too late. */
  ranAfterWithdraw(task: number, outcome: CallTaskOutcome, result: string) {
    const entry = this.byTask(task)
    if (entry?.status === 'withdrawn')
      Object.assign(entry, { status: outcome, result, ranAfterWithdraw: true })
  }

  /** A task that has ended stays as it is, even when its run breaks off afterwards. */
  finish(task: number, outcome: CallTaskOutcome, result: string) {
    const entry = this.#running(task)
    if (entry) Object.assign(entry, { status: outcome, result })
  }

  /** Its outcome has been handed to the speech service. */
  announced(task: number) {
    const entry = this.byTask(task)
    if (entry) entry.announced = true
  }

  start(task: number) {
    const entry = this.byTask(task)
    if (entry) entry.started = true
  }

  step(task: number, text: string | undefined) {
    const entry = this.byTask(task)
    if (entry && text) entry.step = text
  }

  rename(task: number, text: string) {
    const entry = this.byTask(task)
    const summary = callTaskSummary(text)
    if (entry && summary) entry.summary = summary
  }

  #running(task: number) {
    const entry = this.byTask(task)
    return entry?.status === 'running' ? entry : undefined
  }
}
