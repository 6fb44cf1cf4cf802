import type { LocalQueueEntry } from '#agent/chat/model.ts'
import type { Clock } from '#platform/clock.ts'
import { isUnconfirmed } from '#relay/errors.ts'
import type { ClaudeMessage } from '../claudeSession.ts'
import { type Fate, fateIn, sessionBegunBy } from './arrivals.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'
import type { ClaudeOutbox } from './ClaudeOutbox.ts'
import type { ClaudeRun } from './ClaudeRun.ts'

interface Parts {
  computer: Pick<ClaudeComputer, 'sessions' | 'transcript'>
  clock: Clock
  outbox: ClaudeOutbox
  run: ClaudeRun
  complain: (error?: string) => void
}

interface Departed {
  entry: LocalQueueEntry
  /** What was on the computer before it left: the last message, or all sessions. */
  known: readonly string[]
  /** Why it returns to the user if the computer lacks it; otherwise it simply leaves again. */
  reason?: string | undefined
  /** It left before the app was started, and is still in the queue. */
  isEarlier?: boolean
}

/** What left over a line that broke may still arrive for so long. */
const lateMs = 10_000
export const unclearText = '不确定送到没有'

/** The message of which nobody knows whether the computer has it, if there is one. */
export class DoubtfulMessage {
  #departed: Departed | undefined
  /** When the phone lost track of it. */
  #since = 0

  constructor(private readonly parts: Parts) {}

  get isThere() {
    return this.#departed !== undefined
  }

  /** It left before the app was started. */
  get isEarlier() {
    return this.#departed?.isEarlier === true
  }

  note(departed: Departed) {
    this.#departed = departed
    this.#since = this.parts.clock.now()
  }

  /** Whether something left before the app ended, or the chat was left, that nobody has asked after yet. */
  noteEarlier({ isNew }: { isNew: boolean }) {
    const { departed } = this.parts.outbox
    if (this.#departed || !departed) return false
    // A new chat only begins with what is sent there.
    this.note({ ...departed, reason: isNew ? '' : undefined, isEarlier: true })
    return true
  }

  fateIn(messages: readonly ClaudeMessage[]): Fate {
    const { entry, known } = this.#departed ?? {}
    return entry ? fateIn(messages, entry.text, known?.[0]) : 'arrived'
  }

  /** The session that it has begun, although the phone didn't hear of it; nothing while the computer doesn't answer. */
  async findSession() {
    const { entry, known } = this.#departed!
    return sessionBegunBy(this.parts.computer, entry.text, known).catch((error: unknown) =>
      isUnconfirmed(error) ? undefined : ('unclear' as const),
    )
  }

  arrived() {
    if (this.#departed) this.parts.outbox.letGo(this.#departed.entry.id)
    this.#departed = undefined
  }

  /** Nothing runs there, so that it can be told what became of it; false while it may still arrive. */
  settle(fate: Fate) {
    const { clock, complain, outbox, run } = this.parts
    const departed = this.#departed
    const { isStopped } = run
    const mayArrive = departed && clock.now() - this.#since < lateMs
    if (mayArrive && fate !== 'arrived') return false
    run.end()
    if (!departed || fate === 'arrived') {
      this.arrived()
      return true
    }
    this.#departed = undefined
    const { entry, isEarlier } = departed
    const known = isStopped ? '' : departed.reason
    const reason = fate === 'unclear' ? known || unclearText : known
    if (reason === undefined && isEarlier) {
      outbox.forgetDeparture(entry.id)
      return true
    }
    run.clear()
    if (reason === undefined) outbox.giveBack(entry, { leavesAgain: true })
    else {
      complain(reason || undefined)
      outbox.takeBack(entry)
      // The next message would take the reason out of sight.
      if (reason) outbox.snapshot().queue.hold()
    }
    return true
  }
}
