import { type Clock, sleep } from '#platform/clock.ts'
import { Recent } from '#shared/Recent.ts'
import { Store } from '#shared/Store.ts'
import { Task, unlessOutdated } from '../chat/waits.ts'
import type { NextMessageSuggestion, SuggestionClient, SuggestionPreference } from './SuggestionClient.ts'
import type { SuggestionSetting } from './SuggestionSetting.ts'
import type { SuggestionContext } from './suggestionContext.ts'

const usualLifeMs = 30_000
/** So long a model may take, and so long nobody asks it twice. */
const writingMs = 330_000
const pace = [
  { untilMs: 15_000, everyMs: 1000 },
  { untilMs: 60_000, everyMs: 5000 },
  { untilMs: Number.POSITIVE_INFINITY, everyMs: 30_000 },
]

/** What came of a turn: a text, or that there is none. */
interface Guess {
  turn: string
  text?: string
  /** By the phone's clock. */
  expiresAt: number
  /** By the relay's clock: what is over here isn't taken once more. */
  expiresThere?: number
  /** What the account wanted then; under another wish it says nothing. */
  under?: SuggestionPreference
}

/** What the conversations of an account know, so that a screen that comes back asks nothing twice. */
export class SuggestionMemory {
  readonly guesses = new Recent<Guess>(64)
  /** When a suggestion was last asked for. */
  readonly requests = new Recent<number>(512)
}

/** A reply that the user may answer now. */
export interface AnsweredTurn {
  /** Names the conversation. */
  scope: string
  /** The reply's id. */
  turn: string
}

interface NextMessageParts {
  client: Pick<SuggestionClient, 'read' | 'suggest'>
  setting: Pick<SuggestionSetting, 'read' | 'snapshot'>
  memory: SuggestionMemory
  clock: Clock
  /** What would be helped with now; nothing while nobody wants to be. */
  current: () => AnsweredTurn | undefined
  /** What there is to guess from. */
  context: (turn: string) => Promise<SuggestionContext | undefined>
}

/** Guesses what the user may want to say next, once the assistant is done. */
export class NextMessage extends Store<{ suggestion?: string }> {
  #run: { of: AnsweredTurn; ended: AbortController } | undefined
  #cancelExpiry = () => {}

  constructor(private readonly parts: NextMessageParts) {
    super({})
  }

  /** Something has changed that a suggestion depends on. */
  look = () => {
    const { current, memory, setting, clock } = this.parts
    const of = current()
    if (of && this.#run && isSame(this.#run.of, of)) return
    this.stop()
    if (!of) return
    const run = { of, ended: new AbortController() }
    this.#run = run
    const known = memory.guesses.get(of.scope)
    const isCurrent = known?.turn === of.turn && known.under === setting.snapshot().preference
    if (isCurrent && known.expiresAt > clock.now()) return this.#show(known)
    const task = new Task(() => this.#run === run)
    void unlessOutdated(() => this.#ask(of, run.ended.signal, task))
  }

  stop = () => {
    this.#run?.ended.abort()
    this.#run = undefined
    this.#cancelExpiry()
    this.change({ suggestion: undefined })
  }

  /** The account has changed its mind. */
  startOver() {
    this.stop()
    this.look()
  }

  #show({ text, expiresAt }: Guess) {
    const { clock } = this.parts
    this.change({ suggestion: text })
    if (!text) return
    this.#cancelExpiry = clock.after(expiresAt - clock.now(), () => {
      this.stop()
      this.look()
    })
  }

  /** Asks the relay until it has something, or says that there will be nothing. */
  async #ask(of: AnsweredTurn, signal: AbortSignal, task: Task) {
    const { setting, memory, clock } = this.parts
    const begun = clock.now()
    let preference: SuggestionPreference | undefined
    for (;;) {
      preference ??= await task.wait(setting.read())
      // What fails is tried again with the next look.
      const looking = preference && this.#lookOnce(of, preference, signal).catch(() => undefined)
      const guess = await task.wait(Promise.resolve(looking))
      if (guess) {
        memory.guesses.set(of.scope, { ...guess, under: setting.snapshot().preference })
        return this.#show(guess)
      }
      const { everyMs } = pace.find(({ untilMs }) => clock.now() - begun < untilMs)!
      await task.wait(sleep(everyMs, clock))
    }
  }

  /** Nothing while there may be something later. */
  async #lookOnce(
    of: AnsweredTurn,
    preference: SuggestionPreference,
    signal: AbortSignal,
  ): Promise<Guess | undefined> {
    const { client, clock, context: findContext, memory } = this.parts
    const { scope, turn } = of
    if (!preference.enabled) return this.#none(of)
    const reply = await client.read(scope, turn, signal)
    const found = this.#accept(of, reply, preference)
    if (found) return found
    const { reason, suggestion } = reply
    const isExpired = reason === 'expired' || Boolean(suggestion && this.#endOf(of, reply) <= clock.now())
    if (reason === 'pending') return undefined
    if (reason !== 'none' && !isExpired) return this.#none(of, reply)

    const key = JSON.stringify([scope, turn, preference.generation])
    const isAsked = clock.now() - (memory.requests.get(key) ?? Number.NEGATIVE_INFINITY) < writingMs
    const context = isAsked ? undefined : await findContext(turn)
    if (!context || signal.aborted) return undefined
    memory.requests.set(key, clock.now())
    const answer = await client.suggest(scope, context, signal)
    if (answer.reason === 'pending') return undefined
    return this.#accept(of, answer, preference) ?? this.#none(of, answer)
  }

  #accept(
    of: AnsweredTurn,
    reply: NextMessageSuggestion,
    { generation }: SuggestionPreference,
  ): Guess | undefined {
    const { suggestion: text } = reply
    const isCurrent = generation === undefined || reply.generation === generation
    const isOver = this.#endOf(of, reply) <= this.parts.clock.now()
    return text && isCurrent && !isOver ? { ...this.#none(of, reply), text } : undefined
  }

  #none = (of: AnsweredTurn, reply: NextMessageSuggestion = {}): Guess => ({
    turn: of.turn,
    expiresAt: this.#endOf(of, reply),
    expiresThere: reply.expiresAt,
  })

  /** An answer's life begins when it first comes here, for the phone's clock may be wrong. */
  #endOf({ scope }: AnsweredTurn, { createdAt, expiresAt }: NextMessageSuggestion) {
    const now = this.parts.clock.now()
    if (expiresAt === undefined) return now + usualLifeMs
    const known = this.parts.memory.guesses.get(scope)
    if (known?.expiresThere === expiresAt) return known.expiresAt
    return now + Math.max(expiresAt - (createdAt ?? now), usualLifeMs)
  }
}

const isSame = (a: AnsweredTurn, b: AnsweredTurn) => a.scope === b.scope && a.turn === b.turn
