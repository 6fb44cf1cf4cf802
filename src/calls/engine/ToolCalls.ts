import type { CallToolResultStatus } from './callMessages.ts'
import { clipCallResult } from './callQuestion.ts'
import type { CallTaskOutcome } from './callTask.ts'

interface ToolCallsIo {
  live(): boolean
  toolResult(callId: string, text: string, status: CallToolResultStatus): void
  cue(task: number, outcome: CallTaskOutcome): void
}

interface Cue {
  task: number
  outcome: CallTaskOutcome
}

/** The requests of the speech service: each is taken once and answered once. */
export class ToolCalls {
  readonly #taken = new Set<string>()
  readonly #open = new Set<string>()
  readonly #answered = new Set<string>()
  readonly #acknowledged = new Set<string>()
  readonly #waitingCues = new Map<string, Cue>()
  readonly #cuedTasks = new Set<number>()

  constructor(private readonly io: ToolCallsIo) {}

  /** How many wait for the service's receipt or for their answer. */
  openCount = () => this.#open.size

  isAnswered = (callId = '') => this.#answered.has(callId)

  /** Whether it is new. */
  take(callId: string): boolean {
    if (!callId || this.#taken.has(callId)) return false
    this.#taken.add(callId)
    this.#open.add(callId)
    return true
  }

  /** Work on it begins, also when the service has its receipt already. */
  reopen(callId = '') {
    if (callId && !this.#answered.has(callId)) this.#open.add(callId)
  }

  /** Whether the answer was sent. */
  answer(callId: string | undefined, text: string, status: CallToolResultStatus): boolean {
    if (!callId || this.#answered.has(callId)) return false
    this.#answered.add(callId)
    this.#open.delete(callId)
    if (!this.io.live()) return false
    this.io.toolResult(callId, clipCallResult(text), status)
    return true
  }

  acknowledge(callId: string) {
    this.#open.delete(callId)
    this.#acknowledged.add(callId)
    const cue = this.#waitingCues.get(callId)
    this.#waitingCues.delete(callId)
    if (cue) this.cue(cue)
  }

  /** Tells the user of a result as soon as the service knows of it. */
  cueWhenAcknowledged(callId: string, cue: Cue) {
    if (this.#acknowledged.has(callId)) this.cue(cue)
    else this.#waitingCues.set(callId, cue)
  }

  cue({ task, outcome }: Cue) {
    if (this.#cuedTasks.has(task) || !this.io.live()) return
    this.#cuedTasks.add(task)
    this.io.cue(task, outcome)
  }

  close() {
    this.#open.clear()
    this.#waitingCues.clear()
  }
}
