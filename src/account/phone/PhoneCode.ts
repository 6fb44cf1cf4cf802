import type { Clock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { Store } from '#shared/Store.ts'
import { type AuthFailure, type PhoneChallenge, wasUnanswered } from '../authReplies.ts'
import type { CodeDelivery } from '../authRequests.ts'
import { Interest } from '../Interest.ts'
import { groupedCnMobile, maskedCnMobile, normalizeCnMobile, phoneInputMaxLength } from './cnMobile.ts'
import { codeAfterEdit } from './codeInput.ts'
import type { KeptCode, SentCode } from './KeptCode.ts'
import { smsPendingStates, smsPollMs } from './smsStatus.ts'

/** Where codes come from and what a right one leads to. */
export interface PhoneCodeRoad<Proof> {
  /** What else has to be filled in before a code is sent. */
  missing?(): string | undefined
  /** Whether the user agrees to the terms; asks if need be. */
  agree(): Promise<boolean>
  send(phone: string, requestId: string): Promise<{ ok: true; challenge: PhoneChallenge } | AuthFailure>
  status(challenge: string): Promise<{ ok: true; delivery: CodeDelivery } | AuthFailure>
  verify(challenge: string, code: string): Promise<{ ok: true; result: Proof } | AuthFailure>
  /** Learns of a refusal; true when the user needn't read it. */
  refused?(failure: AuthFailure): boolean
  proven(result: Proof): Promise<void> | void
}

interface PhoneCodeState {
  phone: string
  code: string
  sent?: SentCode
  /** Until another code may be sent. */
  secondsLeft: number
  step?: 'send' | 'verify'
  error: string
  /** The field that the error is about; without one it's about the whole form. */
  wrong?: 'phone' | 'code'
}

/** Proves a mobile number with a code sent by SMS. */
export class PhoneCode<Proof> extends Store<PhoneCodeState> {
  #lastSend: { phone: string; requestId: string; answered: boolean } | undefined
  #closed = false
  readonly #check = new Interest()
  #stopWaiting = () => {}
  #stopWatching = () => {}

  constructor(
    private readonly road: PhoneCodeRoad<Proof>,
    private readonly clock: Clock,
    private readonly kept?: KeptCode,
  ) {
    const sent = kept?.get(clock)
    super({ phone: sent ? groupedCnMobile(sent.phone) : '', code: '', sent, secondsLeft: 0, error: '' })
  }

  /** Runs from the form's first sight to its last; the answer ends it. */
  open = () => {
    this.#closed = false
    const { sent } = this.snapshot()
    if (sent) this.#waitUntil(sent.resendAt)
    this.#watchDelivery()
    return () => {
      this.#closed = true
      this.#stopWaiting()
      this.#stopWatching()
    }
  }

  setPhone = (phone: string) => {
    this.#tell('')
    this.change({ phone: phone.slice(0, phoneInputMaxLength) })
  }

  groupPhone = () => this.change({ phone: groupedCnMobile(this.snapshot().phone) })

  setCode = (input: string) => {
    this.#tell('')
    this.change({ code: codeAfterEdit(input, this.snapshot().code) })
  }

  /** The user has turned to something else: what a code under way leads to is no longer wanted. */
  stopChecking() {
    this.#check.end()
    if (this.snapshot().step === 'verify') this.change({ step: undefined })
  }

  /** Forgets the number's code, for another number. */
  startOver() {
    this.#stopWatching()
    this.#tell('')
    this.kept?.forget()
    this.change({ sent: undefined, code: '' })
  }

  /** True when a code is on its way. */
  send = async (): Promise<boolean> => {
    const isIdle = () => !this.snapshot().step && this.snapshot().secondsLeft === 0
    if (!isIdle()) return false
    const phone = normalizeCnMobile(this.snapshot().phone)
    const missing = this.road.missing?.() ?? ''
    if (phone) this.#tell(missing)
    else this.#tell('请输入 11 位中国大陆手机号', 'phone')
    if (!phone || missing || !(await this.road.agree()) || !isIdle()) return false

    this.change({ step: 'send' })
    const request = this.#requestFor(phone)
    const reply = await this.road.send(phone, request.requestId)
    if (this.#closed) return false
    request.answered = reply.ok || !wasUnanswered(reply)
    this.change({ step: undefined })
    if (!reply.ok) {
      if (reply.resendAt) this.#waitUntil(reply.resendAt)
      this.#refused(reply)
      return false
    }
    const { challenge } = reply
    const sent = { ...challenge, phone, maskedPhone: challenge.maskedPhone || maskedCnMobile(phone) }
    this.kept?.set(sent)
    this.change({ sent, code: '' })
    this.#waitUntil(challenge.resendAt)
    this.#watchDelivery()
    return true
  }

  /** True when the code was right. */
  verify = async (): Promise<boolean> => {
    const { step, sent, code } = this.snapshot()
    if (step) return false
    const missing = this.#missingForProof()
    this.#tell(missing, 'code')
    if (missing || !sent || !(await this.road.agree()) || this.snapshot().step) return false

    this.change({ step: 'verify' })
    const wanted = this.#check.take()
    const reply = await this.road.verify(sent.challenge, code)
    if (reply.ok) this.kept?.forget()
    if (this.#closed || !wanted()) return false
    if (reply.ok) await this.road.proven(reply.result)
    else this.#refused(reply, 'code')
    if (wanted()) this.change({ step: undefined })
    return reply.ok
  }

  #missingForProof() {
    const { sent, phone, code } = this.snapshot()
    if (!sent) return '请先获取验证码'
    if (normalizeCnMobile(phone) !== sent.phone) return '号码改过了，请重新获取验证码'
    return code ? '' : '请输入短信里的验证码'
  }

  /** A request whose answer got lost is repeated as the same one, so that no second message is sent. */
  #requestFor(phone: string) {
    const last = this.#lastSend
    if (last?.phone === phone && !last.answered) return last
    this.#lastSend = { phone, requestId: randomId(), answered: false }
    return this.#lastSend
  }

  #refused(failure: AuthFailure, wrong?: 'code') {
    if (this.road.refused?.(failure)) return
    this.#tell(failure.error, wasUnanswered(failure) ? undefined : wrong)
  }

  #tell(error: string, wrong?: 'phone' | 'code') {
    this.change({ error, wrong: error ? wrong : undefined })
  }

  #waitUntil(resendAt: number) {
    this.#stopWaiting()
    const left = Math.max(0, resendAt - this.clock.now())
    this.change({ secondsLeft: Math.ceil(left / 1000) })
    if (left > 0) this.#stopWaiting = this.clock.after(left % 1000 || 1000, () => this.#waitUntil(resendAt))
  }

  #watchDelivery() {
    this.#stopWatching()
    const { sent } = this.snapshot()
    if (!sent || !smsPendingStates.has(sent.status) || sent.expiresAt <= this.clock.now()) return
    this.#stopWatching = this.clock.after(smsPollMs, async () => {
      const reply = await this.road.status(sent.challenge)
      const current = this.snapshot().sent
      if (this.#closed || current?.challenge !== sent.challenge) return
      this.change({ sent: { ...current, ...(reply.ok ? reply.delivery : { status: '' }) } })
      this.#watchDelivery()
    })
  }
}
