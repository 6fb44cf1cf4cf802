/*
 * Asks for one picture after another on a single timer: a read, once it has settled, sets the next
 * while the poller runs, and a new wait cancels the one before. A changed fingerprint or a touch
 * opens a lively stretch of 1800 ms, after which the pace is calm. Stopping cancels the timer, and
 * a read still under way then sets no other.
 */
import type { Clock } from '#platform/clock.ts'
import { type BrowserFrame, frameFingerprint } from './browserFrame.ts'

const lively = 66
const calm = 350
const livelyForMs = 1800
const retryStepMs = 250
const mostRetrySteps = 4
const leastPauseMs = 16

/** Asks for new pictures: often while something happens, else now and then. */
export class FramePoller {
  #isRunning = false
  #isReading = false
  #cancel = () => {}
  #failures = 0
  #lastChange = 0
  #lastRead = 0
  #fingerprint = ''

  constructor(
    private readonly refresh: () => Promise<BrowserFrame | undefined>,
    private readonly clock: Clock,
  ) {}

  start() {
    this.#isRunning = true
    this.#lastChange = this.clock.now()
    this.#wait(leastPauseMs)
  }

  stop() {
    this.#isRunning = false
    this.#cancel()
  }

  /** Something was done to the page, so it will look different soon. */
  touched() {
    this.#lastChange = this.clock.now()
    if (this.#isRunning && !this.#isReading && this.#failures === 0) this.#waitForNext()
  }

  #wait(ms: number) {
    this.#cancel()
    this.#cancel = this.clock.after(ms, () => void this.#read())
  }

  #waitForNext() {
    const isLively = this.clock.now() - this.#lastChange < livelyForMs
    const every = this.#failures > 0 ? this.#failures * retryStepMs : isLively ? lively : calm
    // Counted from the start of the last read, so its own duration is part of the pace: a lively
    // read of 40 ms leaves 66 - 40 = 26 ms.
    this.#wait(Math.max(leastPauseMs, this.#lastRead + every - this.clock.now()))
  }

  async #read() {
    if (this.#isReading) return
    this.#isReading = true
    this.#lastRead = this.clock.now()
    const frame = await this.refresh().catch(() => undefined)
    this.#isReading = false
    this.#failures = frame ? 0 : Math.min(mostRetrySteps, this.#failures + 1)
    const fingerprint = frame ? frameFingerprint(frame) : this.#fingerprint
    if (fingerprint !== this.#fingerprint) this.#lastChange = this.clock.now()
    this.#fingerprint = fingerprint
    if (this.#isRunning) this.#waitForNext()
  }
}
