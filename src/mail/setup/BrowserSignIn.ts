import { type Clock, sleep, systemClock } from '#platform/clock.ts'
import { visitPage } from '#platform/inAppBrowser.ts'
import type { MailAccountView, MailOAuthProvider } from '../accounts/MailAccountDirectory.ts'
import type { MailBackend } from '../engine/MailBackend.ts'
import { MailDirectError, mailCodeOf } from '../engine/MailDirectError.ts'

const lookEveryMs = 1000
/** The relay refuses what is over for it; by the phone's clock alone a new sign-in might be. */
const patienceMs = 15 * 60_000

export interface SignInParts {
  backend: Pick<MailBackend, 'oauthStart' | 'oauthComplete'>
  clock?: Clock
  visit?: typeof visitPage
}

const passing = ['mail_oauth_pending', 'mail_oauth_network', 'mail_account_sync_unavailable']

/** Says nothing about the sign-in: the user hasn't agreed yet, or a question or its answer got lost. */
function isPassing(error: unknown) {
  const { httpStatus, status = httpStatus ?? 0 } = error as { httpStatus?: number; status?: number }
  return passing.includes(mailCodeOf(error) ?? '') || status === 429 || status >= 500
}

/** One sign-in with a mail provider, which happens on a web page over the app. */
export class BrowserSignIn {
  #isOver = false
  #leavePage = () => {}

  constructor(private readonly parts: SignInParts) {}

  /** Shows the page; the answer tells whether it is still wanted, and waits for the account. */
  async start(provider: MailOAuthProvider, accountId: string | undefined) {
    const { backend, visit = visitPage } = this.parts
    const { id, authorizeUrl, expiresAt } = await backend.oauthStart(provider, accountId)
    if (this.#isOver) return undefined
    // Whoever closes the page may have agreed before.
    const leavePage = await visit(authorizeUrl, { onLink: () => {}, onClosed: () => {} })
    this.#leavePage = leavePage
    if (this.#isOver) leavePage()
    return () => this.#account(id, expiresAt)
  }

  /** The account that the sign-in has led to; nothing once it was given up. */
  async #account(id: string, expiresAt: number): Promise<MailAccountView | undefined> {
    const { backend, clock = systemClock } = this.parts
    const end = Math.max(expiresAt, clock.now() + patienceMs)
    while (!this.#isOver) {
      try {
        const account = await backend.oauthComplete(id)
        return this.#isOver ? undefined : account
      } catch (error) {
        if (this.#isOver) return undefined
        if (!isPassing(error)) throw error
        if (clock.now() >= end) throw new MailDirectError('mail_oauth_expired', '')
      }
      await sleep(lookEveryMs, clock)
    }
    return undefined
  }

  /** Gives the sign-in up and closes its page. */
  stop() {
    this.#isOver = true
    this.#leavePage()
    this.#leavePage = () => {}
  }
}
