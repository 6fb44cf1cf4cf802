import type { Clock } from '#platform/clock.ts'
import { voiceCallLogPrefix } from '#shared/calls/callFeatures.ts'
import { type CallDiagMessage, callDiagMessage } from '../../engine/callMessages.ts'
import type { CallTraceValues } from '../../engine/coordinatorIo.ts'

const mostWaiting = 40

const digits = (value: number, count = 2) => String(value).padStart(count, '0')

/** "[voice-call] +812ms ready features=4 at=09:30:05.120" */
function callLogLine(ms: number, event: string, values: CallTraceValues, now: Date) {
  const fields = Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : [` ${name}=${value}`],
  )
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map((value) => digits(value)).join(':')
  return `${voiceCallLogPrefix}+${Math.round(ms)}ms ${event}${fields.join('')} at=${time}.${digits(now.getMilliseconds(), 3)}`
}

interface CallLogParts {
  clock: Clock
  startedAt: number
  write(line: string): void
  send(message: CallDiagMessage): void
  /** The service hears of calls whose sound the phone itself plays. */
  tellsService: boolean
}

/** When what happened in a call, for whoever looks into a bad one. */
export class CallLog {
  /** What the service will hear once it has been greeted; undefined from then on. */
  #waiting: CallDiagMessage[] | undefined = []

  constructor(private readonly parts: CallLogParts) {}

  elapsed = () => this.parts.clock.now() - this.parts.startedAt

  trace = (event: string, values: CallTraceValues = {}) =>
    this.parts.write(callLogLine(this.elapsed(), event, values, new Date(this.parts.clock.now())))

  diagnose = (event: string, value?: string | number) => {
    if (event === 'playback.gapMs' && typeof value === 'number') this.trace(event, { value })
    if (!this.parts.tellsService) return
    const message = callDiagMessage(event, value)
    if (!this.#waiting) this.parts.send(message)
    else if (this.#waiting.length < mostWaiting) this.#waiting.push(message)
  }

  greeted() {
    for (const message of this.#waiting ?? []) this.parts.send(message)
    this.#waiting = undefined
  }
}
