import { type AuthenticatedResult, wasUnanswered } from '#account/authReplies.ts'
import {
  completePhoneSignUp,
  fetchPhoneCodeStatus,
  sendPhoneCode,
  type VerifiedPhone,
  verifyPhoneCode,
} from '#account/authRequests.ts'
import { Interest } from '#account/Interest.ts'
import { keptSignInCode } from '#account/phone/KeptCode.ts'
import { PhoneCode } from '#account/phone/PhoneCode.ts'
import type { Clock } from '#platform/clock.ts'
import { endSignIn } from '#relay/http/login.ts'
import { Store } from '#shared/Store.ts'
import type { ConsentAgreement } from '../ConsentAgreement.ts'
import { type AccountDraft, CompletionId, draftError, draftOf } from '../password/accountDraft.ts'

/** What is wanted of a proven number: a sign-in, a new password, or the proof itself for an account to come. */
export type SmsIntent = 'signin' | 'reset' | 'pending'

export interface Credentials {
  username: string
  password: string
}

/** The screen around the form; it knows the relay and takes what the form comes to. */
export interface SmsSignInHost {
  base: string
  agreement: ConsentAgreement
  consentVersion(): Promise<string | undefined>
  consentOutdated(): void
  signedIn(result: AuthenticatedResult): Promise<void>
  /** An account was made for the number, or linked to it. */
  completed(result: AuthenticatedResult, credentials: Credentials): Promise<void>
  reset?(result: AuthenticatedResult): void
  pending?(pending: string): void
}

type Step =
  /** `again`: another number didn't serve. */
  | { kind: 'code'; again?: true }
  | { kind: 'not-linked' }
  /** `pending` stands for the proven number. */
  | { kind: 'choose' | 'register' | 'link'; pending: string }

interface State {
  step: Step
  draft: AccountDraft
  completing: boolean
  error: string
  info: string
  /** The terms stand in the form and must be agreed to. */
  asksTerms: boolean
}

export class SmsSignIn extends Store<State> {
  readonly code: PhoneCode<VerifiedPhone>
  readonly #completion = new CompletionId()
  readonly #interest = new Interest()

  constructor(
    readonly intent: SmsIntent,
    private readonly host: SmsSignInHost,
    clock: Clock,
    { prefill, asksTerms = true }: { prefill?: Credentials; asksTerms?: boolean } = {},
  ) {
    super({
      step: { kind: 'code' },
      draft: draftOf(prefill),
      completing: false,
      error: '',
      info: '',
      asksTerms,
    })
    const { base } = host
    this.code = new PhoneCode<VerifiedPhone>(
      {
        agree: async () => !this.snapshot().asksTerms || (await host.agreement.ensure()),
        send: async (phone, requestId) =>
          sendPhoneCode(base, {
            phone: `+86${phone}`,
            requestId,
            consentVersion: await host.consentVersion(),
          }),
        status: (challenge) => fetchPhoneCodeStatus(base, challenge),
        verify: (challenge, code) => this.#verify(challenge, code),
        refused: ({ code }) => {
          if (code === 'consent_outdated') {
            this.change({ asksTerms: true })
            host.consentOutdated()
          }
          return false
        },
        proven: (result) => this.#proven(result),
      },
      clock,
      keptSignInCode,
    )
  }

  open = () => {
    const close = this.code.open()
    return () => {
      this.#interest.end()
      close()
    }
  }

  /** The user has turned to another way in. What was typed stays, and so does the wait for the next code. */
  leave = () => {
    this.#interest.end()
    this.code.stopChecking()
    this.change({ completing: false, info: '' })
  }

  edit = (change: Partial<AccountDraft>) =>
    this.change({ draft: { ...this.snapshot().draft, ...change }, error: '' })

  takeAnotherNumber = () => {
    this.code.startOver()
    this.change({ step: { kind: 'code', again: true } })
  }

  /** What Back does after the code. */
  back = () => {
    const { step, completing } = this.snapshot()
    if (completing) return
    if (step.kind === 'register' || step.kind === 'link') this.choose('choose')
    else this.takeAnotherNumber()
  }

  /** What to do with a proven number that has no account. */
  choose = (kind: 'choose' | 'register' | 'link') => {
    const { step } = this.snapshot()
    if ('pending' in step) this.change({ step: { kind, pending: step.pending }, error: '' })
  }

  complete = async () => {
    const { step, draft, completing } = this.snapshot()
    if (completing || (step.kind !== 'register' && step.kind !== 'link')) return
    const { kind: mode, pending } = step
    const { username, password } = draft
    const error = draftError(draft, mode === 'register')
    this.change({ error })
    if (error) return

    this.change({ completing: true })
    const wanted = this.#interest.take()
    const completionId = this.#completion.of(mode, pending, username)
    const request = { mode, pending, username, password, completionId }
    const reply = await completePhoneSignUp(this.host.base, request)
    if (!wanted()) return
    if (reply.ok) {
      const { result } = reply
      await this.host.completed(result, { username: result.username, password })
    } else {
      if (!wasUnanswered(reply)) this.#completion.forget()
      this.change({ error: reply.error })
    }
    if (wanted()) this.change({ completing: false })
  }

  async #verify(challenge: string, code: string) {
    const wanted = this.#interest.take()
    const surface = this.intent === 'pending' ? 'link' : 'phone'
    const reply = await verifyPhoneCode(this.host.base, { challenge, code, surface })
    const token = reply.ok && reply.result.kind === 'authenticated' && reply.result.token
    if (token && !wanted()) endSignIn(this.host.base, token)
    return reply
  }

  async #proven(result: VerifiedPhone) {
    const { intent, host } = this
    if (result.kind === 'authenticated') {
      if (intent === 'reset') return host.reset?.(result)
      this.change({ info: '这个手机号已有账号，已为你登录' })
      await host.signedIn(result)
      return this.change({ info: '' })
    }
    const { pending } = result
    if (intent === 'pending') return host.pending?.(pending)
    if (intent === 'reset') return this.change({ step: { kind: 'not-linked' } })
    this.#completion.forget()
    this.change({ step: { kind: 'choose', pending } })
  }
}
