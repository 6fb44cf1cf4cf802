import { knownAccount } from '#account/knownAccount.ts'
import { miniAppNetworkPlugin } from '#platform/plugins/miniAppNetwork.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { MiniAppClient } from './MiniAppClient.ts'
import { MiniAppNetworkGateway } from './MiniAppNetworkGateway.ts'
import { MiniAppRestProxy } from './MiniAppRestProxy.ts'

/** Whose lists are kept and whose network is used. */
export const miniAppAccount = (ctl: Pick<MultiNodeController, 'account' | 'username'>) =>
  (knownAccount(ctl) || ctl.username).toLowerCase()

/**
 * What small apps need of the relay while one account is signed in. The host opens it, hands `client` to the centre and
 * to what runs, and closes it when somebody else signs in; after that nothing comes back any more.
 */
export class MiniAppServices {
  readonly client: MiniAppClient
  /** A run is registered here before its app starts, so that it can reach its author's server. */
  readonly gateway: MiniAppNetworkGateway
  readonly #proxy: MiniAppRestProxy

  constructor(ctl: MultiNodeController) {
    this.#proxy = new MiniAppRestProxy(signedInTo(ctl))
    this.gateway = new MiniAppNetworkGateway({
      account: () => miniAppAccount(ctl),
      request: this.#proxy.request,
      token: () => ctl.httpAuth()?.token,
      plugin: miniAppNetworkPlugin(),
    })
    this.client = new MiniAppClient(this.#proxy.request, this.gateway.network)
  }

  /** A run that still uses them must have ended before: its launch couldn't be released any more. */
  close = () => {
    this.gateway.dispose()
    this.#proxy.dispose()
  }
}
