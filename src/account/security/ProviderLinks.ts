import { currentLocale, tr } from '#i18n/locale.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { SignInConfig } from '#shared/account/loginConfig.ts'
import { Store } from '#shared/Store.ts'
import { fetchSignInOptions } from '../authRequests.ts'
import { type Provider, signInProviders } from '../login/links/signInProviders.ts'
import { unlinkApple } from '../providers/apple.ts'
import { bindApple, bindGoogle } from '../providers/bind.ts'

export const providerNames: Record<Provider, string> = { apple: 'Apple', google: 'Google' }

/** Whether the relay no longer lists a way to sign in: the answer to its removal may have got lost. */
export async function isWayGone(
  ctl: Pick<MultiNodeController, 'authMethods' | 'fetchHosted'>,
  way: 'appleLinked' | 'googleLinked' | 'phoneBound',
) {
  await ctl.fetchHosted().catch(() => {})
  return ctl.authMethods?.[way] === false
}

interface State {
  options?: SignInConfig
  /** What is being done; one thing at a time. */
  running?: { action: 'bind' | 'unbind'; provider: Provider }
  error: string
}

/** The accounts with other services that open this one. */
export class ProviderLinks extends Store<State> {
  constructor(private readonly ctl: MultiNodeController) {
    super({ error: '' })
  }

  load = async () => {
    const options = await fetchSignInOptions(this.ctl)
    if (options.source !== 'unavailable') this.change({ options })
  }

  /** What can be added: nothing to an account of the mainland. */
  offered(regime: string | null | undefined): readonly Provider[] {
    const { options } = this.snapshot()
    return options && regime === 'overseas' ? signInProviders(options) : []
  }

  /** True once the account can be opened with it. */
  bind = (provider: Provider) =>
    this.#run('bind', provider, async () => {
      const result = await (provider === 'apple' ? bindApple(this.ctl) : bindGoogle(this.ctl))
      if (result.kind === 'error') return result.message
      return result.kind === 'bound' ? undefined : ''
    })

  /** True once it can't any longer. */
  unbind = (provider: Provider) =>
    this.#run('unbind', provider, async () => {
      const error = await this.#unbind(provider)
      return error && !(await isWayGone(this.ctl, `${provider}Linked`)) ? error : undefined
    })

  async #unbind(provider: Provider) {
    if (provider === 'google') {
      const reply = await accountRequest(this.ctl, 'POST', '/account/google/unbind', {})
      return reply.ok ? undefined : reply.error
    }
    const auth = this.ctl.httpAuth()
    if (!auth) return tr('请先登录')
    const result = await unlinkApple(auth.base, auth.token, currentLocale())
    return result.kind === 'error' ? result.message : undefined
  }

  /** The answer of `run` is why it failed; an empty text means that the user has thought better of it. */
  async #run(
    action: 'bind' | 'unbind',
    provider: Provider,
    run: () => Promise<string | undefined>,
  ): Promise<boolean> {
    if (this.snapshot().running) return false
    this.change({ running: { action, provider }, error: '' })
    const error = await run()
    this.change({ running: undefined, error: error ?? '' })
    return error === undefined
  }
}
