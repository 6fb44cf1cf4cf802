import { type Clock, systemClock } from '#platform/clock.ts'
import { Listeners } from '../Listeners.ts'

export type ReadIssue = 'missing' | 'signedOut' | 'unavailable'
export type RecordRead<Value> = { state: 'found'; value: Value } | { state: ReadIssue }

export interface FollowedRecord<Value> {
  /** The last one that was read, also beside an issue. */
  readonly value?: Value
  /** The value is no older than that. */
  readonly asOf?: number
  /** It won't change any more. */
  readonly final: boolean
  readonly issue?: ReadIssue
}

interface Options<Value> {
  read: (id: string) => Promise<RecordRead<Value>>
  idOf: (value: Value) => string
  isFinal: (value: Value) => boolean
  /** What a final record announces may change: such a record is read again whenever a card of it comes into sight. */
  isAnnouncing?: (value: Value) => boolean
  pollMs?: number
  retryMs?: number
  maxEntries?: number
  clock?: Clock
}

const unknown: FollowedRecord<never> = Object.freeze({ final: false })

/**
 * Live copies of records that cards show. As long as one of its cards is in sight a record is read again and again;
 * several cards of one record share its copy.
 */
export class FollowedRecords<Value> {
  readonly #entries = new Map<string, Entry<Value>>()
  readonly #options: Required<Options<Value>>

  constructor(options: Options<Value>) {
    this.#options = {
      isAnnouncing: () => false,
      pollMs: 5000,
      retryMs: 15_000,
      maxEntries: 200,
      clock: systemClock,
      ...options,
    }
  }

  snapshot = (id: string): FollowedRecord<Value> => this.#entries.get(id)?.record ?? unknown

  subscribe = (id: string, listener: () => void) => this.#entry(id).listeners.add(listener)

  /** For one card: it tells whether it is in sight, and when it goes. */
  hold = (id: string) => {
    const entry = this.#entry(id)
    const holder = {}
    entry.holders.set(holder, false)
    return {
      setVisible(visible: boolean) {
        if (!entry.holders.has(holder) || entry.holders.get(holder) === visible) return
        entry.holders.set(holder, visible)
        if (visible) entry.lookAhead()
        entry.visibilityChanged()
      },
      release() {
        if (entry.holders.delete(holder)) entry.visibilityChanged()
      },
    }
  }

  /** Takes over a record that came from elsewhere, such as the answer to an action that began at `asOf`. */
  put = (value: Value, asOf = this.#options.clock.now()) =>
    this.#entries.get(this.#options.idOf(value))?.put(value, asOf)

  /** Something tells that the record has changed, though it was final: it is read as soon as one of its cards is in sight. */
  expire = (id: string) => this.#entries.get(id)?.expire()

  /** Reads at once what couldn't be read: the relay is back, or somebody has signed in again. */
  retry = () => {
    for (const entry of this.#entries.values()) entry.retry()
  }

  #entry(id: string) {
    const known = this.#entries.get(id)
    if (known) return known
    const isKept = (): boolean => this.#entries.get(id) === entry
    const entry = new Entry<Value>(id, this.#options, isKept)
    this.#entries.set(id, entry)
    for (const [other, old] of this.#entries) {
      if (this.#entries.size <= this.#options.maxEntries) break
      if (old !== entry && old.isIdle) this.#entries.delete(other)
    }
    return entry
  }
}

class Entry<Value> {
  record: FollowedRecord<Value> = unknown
  readonly holders = new Map<object, boolean>()
  #listening = 0
  readonly #heard = new Listeners()
  #inFlight = false
  #lastFailed = false
  #lastReadAt = 0
  /** Whatever is known, or on its way, is too old. */
  #isExpired = true
  #cancelTimer: (() => void) | undefined

  constructor(
    private readonly id: string,
    private readonly options: Required<Options<Value>>,
    private readonly isKept: () => boolean,
  ) {}

  readonly listeners = {
    add: (listener: () => void) => {
      const stop = this.#heard.add(listener)
      let isOn = true
      this.#listening++
      return () => {
        if (isOn) this.#listening--
        isOn = false
        stop()
      }
    },
  }

  get isIdle() {
    return this.holders.size === 0 && this.#listening === 0
  }

  get #isWanted() {
    return [...this.holders.values()].includes(true)
  }

  get #isStopped() {
    const { final, issue } = this.record
    return (final && !this.#isExpired) || issue === 'missing'
  }

  lookAhead() {
    const { final, value } = this.record
    if (final && value !== undefined && this.options.isAnnouncing(value)) this.#isExpired = true
  }

  visibilityChanged() {
    if (this.#isWanted) this.#schedule()
    else this.#cancel()
  }

  put(value: Value, asOf: number) {
    // Which of the two is right only another look can tell.
    if (this.#isOutdated(asOf)) return this.expire()
    this.#lastFailed = false
    this.#isExpired = false
    this.#lastReadAt = this.options.clock.now()
    this.#publish({ value, asOf, final: this.options.isFinal(value) })
    if (this.#isStopped) this.#cancel()
  }

  retry() {
    // What is still on its way may have set out before, and fail.
    if (this.#lastFailed || this.#inFlight) this.expire()
  }

  expire() {
    this.#isExpired = true
    this.#cancel()
    this.#schedule()
  }

  #cancel() {
    this.#cancelTimer?.()
    this.#cancelTimer = undefined
  }

  #schedule() {
    if (this.#inFlight || this.#cancelTimer || this.#isStopped || !this.#isWanted) return
    const { clock, pollMs, retryMs } = this.options
    const interval = this.#lastFailed ? retryMs : pollMs
    const delay = this.#isExpired ? 0 : Math.max(0, this.#lastReadAt + interval - clock.now())
    this.#cancelTimer = clock.after(delay, () => {
      this.#cancelTimer = undefined
      void this.#read()
    })
  }

  async #read() {
    if (this.#inFlight || this.#isStopped) return
    this.#inFlight = true
    this.#isExpired = false
    const { read, idOf, isFinal, clock } = this.options
    const asOf = clock.now()
    const result = await read(this.id).catch((): RecordRead<Value> => ({ state: 'unavailable' }))
    this.#inFlight = false
    this.#lastReadAt = clock.now()
    const isFound = result.state === 'found' && idOf(result.value) === this.id
    this.#lastFailed = !isFound
    if (isFound) this.#publish({ value: result.value, asOf, final: isFinal(result.value) })
    else this.#publish({ ...this.record, issue: result.state === 'found' ? 'unavailable' : result.state })
    if (this.isKept()) this.#schedule()
  }

  /** What was asked for first may be answered last. A time that is still to come is from before the clock was set. */
  #isOutdated(asOf = 0) {
    const { asOf: known = 0 } = this.record
    return asOf < known && known <= this.options.clock.now()
  }

  #publish(record: FollowedRecord<Value>) {
    const { value, issue, final } = this.record
    if (this.#isOutdated(record.asOf)) return
    if (record.value === value && record.issue === issue && record.final === final) return
    this.record = Object.freeze(record)
    this.#heard.tell()
  }
}
