import {
  clampStartTime,
  estimateTokens,
  outputTokensPerSecond,
  tokensPerSecondText,
} from '#agent/render/messageSpeed.ts'
import type { AgentStreamEvent } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

const windowMs = 3000
const warmupMs = 500
const idleMs = windowMs / 2
/** What arrives faster was not written just now. */
const maxRate = 1000
const settleMs = 32
const burstLookbackMs = 1000

export interface SpeedReading {
  /** Text or the arguments of a tool are coming in. */
  generating: boolean
  /** The model hasn't begun to answer. */
  waiting?: true
  waitingSince?: number
  tokensPerSecond?: number
  /** Estimated from the text as it comes, or measured by the computer. */
  source?: 'live' | 'call'
}

interface Sample {
  at: number
  tokens: number
}

/** A stretch of output without long pauses. */
interface Segment {
  startAt: number
  /** Speed is measured from here: the end of what came in at once. */
  anchorAt: number
  /** What came within the last second of a burst; none once it is over. */
  burst?: { samples: Sample[]; tokens: number }
}

interface CallOptions {
  awaitOutput?: boolean
  waitingSince?: number
  keepHeld?: boolean
}

/** Estimates how fast a model writes from the text that arrives, unmoved by text that arrives all at once. */
class OutputSpeedMeter {
  #isOpen = false
  #lastAt: number | undefined
  readonly #toolArgs = new Set<string>()
  #segment: Segment | undefined
  #samples: Sample[] = []
  #held: { value: number; source: 'live' | 'call' } | undefined
  #awaiting: { since?: number } | undefined
  /** The held speed is of an earlier call. */
  #isHeldOld = false

  startCall({ awaitOutput = true, waitingSince, keepHeld = false }: CallOptions = {}) {
    this.clearCall()
    this.#isOpen = true
    if (!awaitOutput) return
    this.#awaiting = waitingSince === undefined ? {} : { since: waitingSince }
    this.#isHeldOld = !keepHeld
  }

  toolCallStart(id: string) {
    this.#isOpen = true
    this.#awaiting = undefined
    this.#toolArgs.add(id)
  }

  toolCallEnd(id: string) {
    this.#toolArgs.delete(id)
  }

  push(text: string, arrivedAt: number) {
    const tokens = estimateTokens(text)
    if (tokens === 0) return
    this.#isOpen = true
    this.#awaiting = undefined
    const previous = this.#lastAt
    const at = Math.max(arrivedAt, previous ?? arrivedAt)
    this.#lastAt = at
    if (!this.#segment || previous === undefined || at - previous >= windowMs) {
      this.#segment = { startAt: at, anchorAt: at, burst: { samples: [{ at, tokens }], tokens } }
      this.#samples = []
      return
    }
    if (this.#isStillBurst(this.#segment, { at, tokens })) return
    this.#samples.push({ at, tokens })
    const oldest = at - 2 * windowMs - settleMs
    while (this.#samples[1] && this.#samples[1].at <= oldest) this.#samples.shift()
  }

  /** The computer's own measure takes the place of the estimate. */
  endCall(message?: SessionMessage) {
    const value = message && outputTokensPerSecond(message)
    if (value !== undefined) this.#held = { value, source: 'call' }
    this.clearCall()
  }

  read(now: number): SpeedReading {
    const rate = this.#isOpen ? this.windowSpeed(now) : undefined
    if (rate !== undefined) {
      this.#held = { value: rate, source: 'live' }
      this.#isHeldOld = false
    }
    if (this.#awaiting) {
      const { since } = this.#awaiting
      return { generating: false, waiting: true, ...(since !== undefined && { waitingSince: since }) }
    }
    const isFlooding = (this.#segment?.burst?.tokens ?? 0) > maxRate * (burstLookbackMs / 1000)
    const isRecent = this.#lastAt !== undefined && now - this.#lastAt < idleMs && !isFlooding
    const generating = this.#isOpen && (isRecent || this.#toolArgs.size > 0)
    if (!this.#held || this.#isHeldOld) return { generating }
    return { tokensPerSecond: this.#held.value, generating, source: this.#held.source }
  }

  reset() {
    this.clearCall()
    this.#held = undefined
  }

  clearCall() {
    this.#isOpen = false
    this.#awaiting = undefined
    this.#isHeldOld = false
    this.#lastAt = undefined
    this.#toolArgs.clear()
    this.#segment = undefined
    this.#samples = []
  }

  /** Tokens per second over the last three seconds of output. */
  windowSpeed(now: number): number | undefined {
    if (!this.#segment || this.#segment.burst) return undefined
    const samples = this.#samples.filter(({ at }) => at <= now - settleMs)
    const end = samples.at(-1)?.at
    if (end === undefined) return undefined
    const before = samples.findLast(({ at }) => at <= end - windowMs)?.at
    const start = Math.max(before ?? 0, this.#segment.anchorAt)
    const tokens = samples.reduce((sum, sample) => (sample.at > start ? sum + sample.tokens : sum), 0)
    return end - start >= warmupMs && tokens > 0 ? tokens / ((end - start) / 1000) : undefined
  }

  #isStillBurst(segment: Segment, sample: Sample) {
    const { burst } = segment
    if (!burst) return false
    const from = Math.max(segment.startAt, sample.at - burstLookbackMs)
    while (burst.samples[0] && burst.samples[0].at < from) burst.tokens -= burst.samples.shift()!.tokens
    burst.tokens += sample.tokens
    const seconds = (sample.at - from) / 1000
    if (seconds > 0 && burst.tokens / seconds <= maxRate) {
      delete segment.burst
      return false
    }
    burst.samples.push(sample)
    segment.anchorAt = sample.at
    return true
  }
}

interface Clocks {
  /** Never set back: times the text. */
  monoNow(): number
  wall(): number
}

/** Measures the run that the screen follows. */
export class RunSpeedTracker {
  readonly #meter = new OutputSpeedMeter()
  #runId: string | undefined
  /** The events of a run come once more. */
  #replaying = false

  constructor(private readonly clocks: Clocks = { monoNow: () => performance.now(), wall: Date.now }) {}

  attach(runId: string | undefined) {
    this.#replaying = Boolean(runId) && runId === this.#runId
    if (this.#replaying) return this.#meter.startCall({ awaitOutput: false })
    this.#runId = runId
    this.#meter.reset()
  }

  feed(event: AgentStreamEvent) {
    switch (event.type) {
      case 'message-start': {
        const waitingSince = clampStartTime(event.startedAt, this.clocks.wall())
        this.#meter.startCall({
          ...(waitingSince !== undefined && { waitingSince }),
          keepHeld: this.#replaying,
        })
        this.#replaying = false
        break
      }
      case 'text-delta':
      case 'reasoning-delta':
        this.#replaying = false
        this.#meter.push(event.text, this.clocks.monoNow())
        break
      case 'tool-call-start':
        this.#replaying = false
        this.#meter.toolCallStart(event.id)
        break
      case 'tool-call':
        this.#meter.toolCallEnd(event.block.id)
        break
      case 'message-stop':
        if (event.message.role === 'assistant') this.#meter.endCall(event.message)
    }
  }

  read = () => this.#meter.read(this.clocks.monoNow())
}

/** Whether both readings look the same. */
export const sameSpeedState = (a: SpeedReading, b: SpeedReading) =>
  a.generating === b.generating &&
  a.source === b.source &&
  a.waiting === b.waiting &&
  a.waitingSince === b.waitingSince &&
  rateText(a) === rateText(b)

export const rateText = ({ tokensPerSecond = Number.NaN }: SpeedReading) =>
  tokensPerSecondText(tokensPerSecond)
