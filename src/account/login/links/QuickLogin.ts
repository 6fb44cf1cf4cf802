import { fetchSignInOptions } from '#account/authRequests.ts'
import { bindApple, bindGoogle } from '#account/providers/bind.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { SignInConfig } from '#shared/account/loginConfig.ts'
import { Store } from '#shared/Store.ts'
import type { Provider } from './signInProviders.ts'

interface State {
  options?: SignInConfig
  running?: Provider | 'later'
  error: string
  /** The user has answered; the question isn't put again in this run. */
  closed: boolean
}

/** Adds a way to sign in with one tap to the account, or puts that off. */
export class QuickLogin extends Store<State> {
  constructor(private readonly ctl: MultiNodeController) {
    super({ error: '', closed: false })
  }

  load = async () => this.change({ options: await fetchSignInOptions(this.ctl) })

  add = async (provider: Provider) => {
    if (!this.#begin(provider)) return
    const result = await (provider === 'apple' ? bindApple(this.ctl) : bindGoogle(this.ctl))
    this.change({
      running: undefined,
      closed: result.kind === 'bound',
      error: result.kind === 'error' ? result.message : '',
    })
  }

  later = async () => {
    if (!this.#begin('later')) return
    const reply = await accountRequest(this.ctl, 'POST', '/account/identity/ack', { what: 'quick_login' })
    this.change({ running: undefined, error: reply.ok ? '' : reply.error, closed: reply.ok })
    if (reply.ok) await this.ctl.fetchHosted().catch(() => {})
  }

  /** Puts the question aside for this run, also where the relay can't be told. */
  dismiss = () => {
    if (!this.snapshot().running) this.change({ closed: true })
  }

  #begin(running: State['running']) {
    if (this.snapshot().running) return false
    this.change({ running, error: '' })
    return true
  }
}
