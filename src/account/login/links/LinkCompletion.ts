/*
 * Turns the ticket of a sign-in with Apple into a signed-in account, by registering or by logging
 * in to an existing one. submit checks the draft, turns to the phone step if a new account still
 * lacks the proof, and otherwise sends everything with completeLink. The phone step runs on
 * phoneHost, whose pending callback stores the proof and submits again. Once the relay has called
 * the consent outdated, later submits ask for agreement first and send the current version.
 */
import { wasUnanswered } from '#account/authReplies.ts'
import { completeLink } from '#account/authRequests.ts'
import { Store } from '#shared/Store.ts'
import {
  type AccountDraft,
  CompletionId,
  draftError,
  draftOf,
  isConfirmed,
} from '../password/accountDraft.ts'
import type { SmsSignInHost } from '../sms/SmsSignIn.ts'

interface State {
  registering: boolean
  draft: AccountDraft
  /** The phone number has to be proven before the account is made. */
  provingPhone: boolean
  phoneNotice: string
  /** The proven number. */
  phonePending?: string
  busy: boolean
  error: string
  /** The terms have changed since the sign-in with Apple. */
  asksTerms: boolean
}

/** Gives an Apple ID its account: a new one, or one that exists. */
export class LinkCompletion extends Store<State> {
  /** For the proof of a phone number on the way. */
  readonly phoneHost: SmsSignInHost
  readonly #completion = new CompletionId()
  #closed = false

  constructor(
    private readonly apple: { ticket: string; needsPhone: boolean; consentVersion?: string },
    private readonly host: SmsSignInHost,
  ) {
    super({
      registering: true,
      draft: draftOf(),
      provingPhone: apple.needsPhone,
      phoneNotice: '',
      busy: false,
      error: '',
      asksTerms: false,
    })
    this.phoneHost = {
      ...host,
      consentOutdated: this.#consentOutdated,
      // If the phone step came first, the draft is still empty and the user gets the form. If the
      // relay asked for the number after a submit, the draft is complete and goes out again by
      // itself.
      pending: (phonePending) => {
        this.change({ phonePending, provingPhone: false })
        const { draft } = this.snapshot()
        if (draft.username && isConfirmed(draft)) void this.submit()
      },
    }
  }

  /**
   * Clearing the flag on opening matters when React runs an effect, its cleanup and the effect
   * again: the form would otherwise ignore its replies.
   */
  open = () => {
    this.#closed = false
    return () => {
      this.#closed = true
    }
  }

  edit = (change: Partial<AccountDraft>) =>
    this.change({ draft: { ...this.snapshot().draft, ...change }, error: '' })

  setRegistering = (registering: boolean) =>
    this.change({ registering, draft: { ...this.snapshot().draft, confirmation: '' }, error: '' })

  submit = async () => {
    const { registering, draft, busy, asksTerms, phonePending } = this.snapshot()
    if (busy) return
    const error = draftError(draft, registering)
    this.change({ error })
    if (error) return
    // A login leaves the proof out, but the state keeps it for a switch back to registering.
    const phone = registering ? phonePending : undefined
    if (registering && this.apple.needsPhone && !phone) return this.change({ provingPhone: true })
    if (asksTerms && !(await this.host.agreement.ensure())) return

    this.change({ busy: true })
    const { ticket } = this.apple
    const { username, password } = draft
    const mode = registering ? 'register' : 'login'
    const completionId = this.#completion.of(mode, username, phone ?? '')
    const reply = await completeLink(this.host.base, {
      ticket,
      mode,
      username,
      password,
      consentVersion: asksTerms ? await this.host.consentVersion() : this.apple.consentVersion,
      ...(phone && { phone: { phonePending: phone, completionId } }),
    })
    if (this.#closed) return
    if (reply.ok) {
      await this.host.completed(reply.result, { username: reply.result.username, password })
    } else {
      // Without an answer the relay may have done the work already, so the same id goes with the
      // next try. After an answered refusal, a new try gets a new id.
      if (!wasUnanswered(reply)) this.#completion.forget()
      if (reply.code === 'consent_outdated') this.#consentOutdated()
      if (registering && reply.code === 'phone_required_for_signup') {
        this.change({ provingPhone: true, phoneNotice: reply.error })
      } else this.change({ error: reply.error })
    }
    this.change({ busy: false })
  }

  #consentOutdated = () => {
    this.change({ asksTerms: true })
    this.host.consentOutdated()
  }
}
