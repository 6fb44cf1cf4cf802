import { randomUUID } from 'node:crypto'
import type { Clock } from '../../core/clock.ts'

type Status = 'scheduled' | 'dialing' | 'in_call' | 'ended' | 'failed' | 'cancelled'
export type Outcome =
  'answered' | 'no_answer' | 'busy' | 'rejected' | 'powered_off' | 'voicemail' | 'failed' | 'cancelled'
export type By = 'owner' | 'assistant'

interface Turn {
  role: 'assistant' | 'user' | 'owner'
  content: string
  at: number
  source?: 'played'
  /** Lines that were added to the call. */
  delivered?: boolean
  by?: By
  questionId?: string
  question?: string
}

/** What a call is about, as the assistant has written it down. */
export interface Brief {
  calleeName: string
  number: string
  opening: string
  task: string
  relationship?: string
  facts?: string
  constraints?: string
  report?: string
}

export interface Wish {
  brief: Brief
  onBehalfOf?: string
  scheduledAt?: number
  retryPlan?: { afterSec: number; times: number }
  batch?: { batchId: string; batchIndex: number; batchSize: number }
  origin: { hostId: string; sessionId: string; world: string }
  /** The computer that asked for the call writes this into the conversation there. */
  report: (text: string) => void
}

/** A call as the relay tells of it. */
export interface Dial {
  id: string
  to: string
  calleeName: string
  onBehalfOf: string
  opening: string
  task: string
  status: Status
  outcome?: Outcome
  outcomeSource?: 'receipt' | 'inferred'
  callId?: string
  createdAt: number
  requestedAt: number
  scheduledAt?: number
  endedAt?: number
  final: boolean
  hangup: boolean
  hangupBy?: 'ai' | 'callee' | 'user'
  turns: Turn[]
  principal: string
  principalSource: 'stated' | 'nickname'
  durationSec?: number
  chargedCredits?: number
  creditsPerMinute: number
  origin: Wish['origin']
  attempt: number
  retryOf?: string
  retryPlan?: Wish['retryPlan']
  batchId?: string
  batchIndex?: number
  batchSize?: number
  pendingQuestion?: { id: string; text: string; askedAt: number; expiresAt: number }
}

export const lineRate = 3
const patienceMs = 60_000

/** One telephone call: what either side can do in it. */
export class PhoneCall {
  readonly dial: Dial
  /** The call that follows when nobody has answered this one. */
  next?: PhoneCall

  constructor(
    readonly wish: Wish,
    private readonly clock: Clock,
    nickname: string,
    before?: PhoneCall,
  ) {
    const { brief, onBehalfOf, scheduledAt, retryPlan, batch, origin } = wish
    const now = clock.now()
    this.dial = {
      id: `dial-${randomUUID().slice(0, 8)}`,
      to: brief.number,
      calleeName: brief.calleeName,
      onBehalfOf: onBehalfOf ?? '',
      opening: brief.opening,
      task: brief.task,
      status: scheduledAt ? 'scheduled' : 'dialing',
      createdAt: now,
      requestedAt: now,
      final: false,
      hangup: false,
      turns: [],
      principal: onBehalfOf ?? nickname,
      principalSource: onBehalfOf ? 'stated' : 'nickname',
      creditsPerMinute: lineRate,
      origin,
      attempt: before ? before.dial.attempt + 1 : 1,
      ...(scheduledAt && { scheduledAt }),
      ...(before && { retryOf: before.dial.id }),
      ...(retryPlan && { retryPlan }),
      ...batch,
    }
  }

  get view() {
    const { next } = this
    if (!next) return this.dial
    const { id, attempt, status, scheduledAt } = next.dial
    return { ...this.dial, nextRetry: { id, attempt, status, scheduledAt } }
  }

  get isTalking() {
    return this.dial.status === 'in_call'
  }

  /** Ringing or talking. */
  get isOn() {
    return this.isRinging || this.isTalking
  }

  get isRinging() {
    return this.dial.status === 'dialing'
  }

  /** It is due. */
  place() {
    if (this.dial.status !== 'scheduled') return
    this.dial.status = 'dialing'
    this.dial.createdAt = this.clock.now()
  }

  /** The callee's phone has been found. */
  ring() {
    if (this.isRinging) this.dial.callId ??= `call-${randomUUID().slice(0, 8)}`
  }

  pickUp() {
    if (!this.isRinging) return
    this.ring()
    this.dial.status = 'in_call'
    this.speak(`您好，我是${this.dial.principal}的AI助理，${this.dial.opening}`)
  }

  /** The phone AI says something, and with it whatever was added since its last words. */
  speak(content: string) {
    if (!this.isTalking) return
    for (const turn of this.dial.turns) if (turn.role === 'owner') turn.delivered = true
    this.#add({ role: 'assistant', content, source: 'played' })
  }

  hear(content: string) {
    if (this.isTalking) this.#add({ role: 'user', content, source: 'played' })
  }

  /** The callee wants to know something that only the user can say. */
  ask(text: string) {
    if (!this.isTalking) return
    this.hear(text)
    const askedAt = this.clock.now()
    const expiresAt = askedAt + patienceMs / this.clock.speed
    this.dial.pendingQuestion = { id: `q-${randomUUID().slice(0, 8)}`, text, askedAt, expiresAt }
  }

  answer(content: string, by: By) {
    const { id: questionId, text: question } = this.dial.pendingQuestion!
    delete this.dial.pendingQuestion
    this.#add({ role: 'owner', content, delivered: false, by, questionId, question })
  }

  /** Nobody has answered in time. */
  giveUpQuestion() {
    delete this.dial.pendingQuestion
    this.speak('这个我现在答不了，稍后让他回复您。')
  }

  /** Somebody gives the phone AI a line to work in. */
  addLine(content: string, by: By) {
    this.#add({ role: 'owner', content, delivered: false, by })
  }

  /** It is over; the carrier's report comes later. */
  end(outcome: Outcome, hangupBy?: Dial['hangupBy']) {
    const { dial } = this
    if (!this.isOn) return
    delete dial.pendingQuestion
    dial.status = outcome === 'failed' ? 'failed' : 'ended'
    dial.endedAt = this.clock.now()
    dial.outcome = outcome
    dial.outcomeSource = 'inferred'
    if (hangupBy) dial.hangupBy = hangupBy
  }

  confirm() {
    const { dial } = this
    dial.outcomeSource = 'receipt'
    dial.final = true
    if (dial.outcome !== 'answered') return
    const beganAt = dial.turns[0]?.at ?? dial.endedAt!
    dial.durationSec = Math.round(((dial.endedAt! - beganAt) * this.clock.speed) / 1000)
    dial.chargedCredits = Math.ceil(dial.durationSec / 60) * lineRate
  }

  cancel() {
    Object.assign(this.dial, { status: 'cancelled', outcome: 'cancelled', final: true })
  }

  #add(turn: Omit<Turn, 'at'>) {
    this.dial.turns.push({ ...turn, at: this.clock.now() })
  }
}
