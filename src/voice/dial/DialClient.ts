import { createContext } from 'react'
import { type Clock, systemClock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isOutboundCallFinal, normalizeDial, type OutboundDial } from '#shared/calls/dial.ts'
import { FollowedRecords, type RecordRead } from '#shared/sync/FollowedRecords.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { dialFailures, failureText } from './dialFailures.ts'

const timeoutMs = 15_000
const pollMs = 3000

/** What came of a wish about a call. */
export type DialActionResult =
  | { ok: true }
  | {
      ok: false
      /** For the user, in their language. */
      message: string
      /** The call has ended, so that there is nothing left to hang up. */
      isOver: boolean
    }

/** The telephone calls that the relay places for whoever is signed in. */
export class DialClient {
  /** Live copies for the cards. */
  readonly dials: FollowedRecords<OutboundDial>
  /** The line that was added last to each call, as long as nobody knows whether it has arrived. */
  readonly #lines = new Map<string, LostAnswer<string>>()
  /** When this phone has first seen each question of a callee. */
  readonly #seenAt = new Map<string, number>()

  constructor(
    private readonly signIn: Pick<Asker, 'ask'>,
    private readonly clock: Clock = systemClock,
  ) {
    this.dials = new FollowedRecords({
      read: (id) => this.read(id),
      idOf: ({ id }) => id,
      isFinal: isOutboundCallFinal,
      isAnnouncing: hasRetryAhead,
      pollMs,
      clock,
    })
  }

  async read(id: string): Promise<RecordRead<OutboundDial>> {
    const answer = await this.signIn.ask('GET', pathOf(id), { as: 'account', timeoutMs })
    const value = this.#onPhoneTime(normalizeDial(answer?.ok?.dial))
    if (value) return { state: 'found', value }
    if (!answer || answer.status === 401) return { state: 'signedOut' }
    return { state: answer.status === 404 ? 'missing' : 'unavailable' }
  }

  hangup = (id: string) => this.#act(id, 'hangup', {})

  /** Passes a line to the phone AI, which works it into what it says next. */
  say = async (id: string, text: string): Promise<DialActionResult> => {
    const line = this.#lines.get(id) ?? new LostAnswer<string>({ find: ({ what }) => this.#find(id, what) })
    this.#lines.set(id, line)
    try {
      if ((await line.arrived()) === text) return { ok: true }
    } catch {
      // Sent again unseen, it could be said twice.
      return this.#outcome('say', undefined)
    }
    const earlier = linesIn(this.dials.snapshot(id).value, text)
    let answer: Answer | undefined
    const sent = await line.send({ what: text, earlier }, async () => {
      answer = await this.#ask(id, 'say', { text, by: 'owner' })
      return answer
    })
    return sent?.ok && !answer?.ok ? { ok: true } : this.#outcome('say', answer)
  }

  /** Answers what the callee has asked. */
  answer = (id: string, questionId: string, text: string) =>
    this.#act(id, 'answer', { questionId, text, by: 'owner' })

  /** Calls off a call that waits for its time, or what would follow one that nobody answered. */
  cancel = async (id: string) => {
    const result = await this.#act(id, 'cancel', {})
    const before = this.dials.snapshot(id).value?.retryOf
    if (before) this.dials.expire(before)
    if (!result.ok) this.dials.expire(id)
    return result
  }

  async #find(id: string, text: string) {
    const read = await this.read(id)
    if (read.state === 'missing') return []
    if (read.state !== 'found') throw new Error(read.state)
    return linesIn(read.value, text)
  }

  #act = async (id: string, action: Action, body: object) =>
    this.#outcome(action, await this.#ask(id, action, body))

  async #ask(id: string, action: Action, body: object) {
    const asOf = this.clock.now()
    const answer = await this.signIn.ask('POST', `${pathOf(id)}/${action}`, {
      as: 'account',
      body,
      timeoutMs,
    })
    const dial = this.#onPhoneTime(dialIn(answer))
    if (dial) this.dials.put(dial, asOf)
    return answer
  }

  /** By a phone's clock that is slow, a callee who waits for a minute would wait for a quarter of an hour. */
  #onPhoneTime(dial: OutboundDial | undefined): OutboundDial | undefined {
    const question = dial?.pendingQuestion
    if (!dial || !question?.expiresAt) return dial
    const { askedAt, expiresAt, id } = question
    const seenAt = this.#seenAt.get(id) ?? this.clock.now()
    this.#seenAt.set(id, seenAt)
    const end = Math.min(expiresAt, seenAt + expiresAt - askedAt)
    return { ...dial, pendingQuestion: { ...question, expiresAt: end } }
  }

  #outcome(action: Action, answer: Answer | undefined): DialActionResult {
    const dial = dialIn(answer)
    if (answer?.ok && dial) return { ok: true }
    const isConflict = answer?.status === 409
    return {
      ok: false,
      message: failureText(dialFailures[action], answer),
      isOver: action === 'hangup' && isConflict && !(dial && isUnderWay(dial)),
    }
  }
}

type Action = keyof typeof dialFailures

/** Nobody has answered, and the relay is going to call again. */
export const hasRetryAhead = ({ nextRetry }: Pick<OutboundDial, 'nextRetry'>) =>
  nextRetry?.status === 'scheduled'

const dialIn = (answer: Answer | undefined) => normalizeDial((answer?.ok ?? answer?.body)?.dial)

/** The places of the lines that the user has added with these words. */
const linesIn = (dial: OutboundDial | undefined, text: string) =>
  (dial?.turns ?? []).flatMap(({ by, content }, at) => (by === 'owner' && content === text ? String(at) : []))

const pathOf = (id: string) => `/v1/aiccs/dials/${encodeURIComponent(id)}`

const isUnderWay = ({ status }: OutboundDial) =>
  status === 'scheduled' || status === 'dialing' || status === 'in_call'

export const dialClientFor = perSignIn((_ctl, _account, signIn) => new DialClient(signIn))

/** Provided by the conversation; elsewhere call cards can be read only. */
export const DialClientContext = createContext<DialClient | undefined>(undefined)
