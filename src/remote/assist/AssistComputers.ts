/*
 * Holds the list of computers that support remote desktop, as the relay reports them, in a store.
 * `whileHeard` starts the polling and hands back what stops it, and `refresh` asks the same
 * polling for a look in between. A read replaces the list and the error together, so the view
 * shows one or the other.
 */
import { errorMessage } from '#relay/errors.ts'
import { supportsRemoteDesktop } from '#relay/hosts/supportsRemoteDesktop.ts'
import { guardedJsonRequest } from '#relay/http/guardedJsonRequest.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { type HostRow, readHostRows } from '#relay/socket/frames.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { remoteAssistancePath } from './assistanceRequests.ts'

const pollMs = 5000

export interface AssistComputersView {
  hosts: readonly HostRow[]
  isLoaded: boolean
  error?: string | undefined
}

/** The user's computers that a friend could use, read again and again while one is being chosen. */
export class AssistComputers extends Store<AssistComputersView> {
  readonly #polling = new VisiblePolling(() => this.#read(), pollMs)

  constructor(private readonly ctl: LateController) {
    super({ hosts: [], isLoaded: false })
  }

  protected override whileHeard() {
    this.#polling.start()
    return () => this.#polling.stop()
  }

  refresh = () => void this.#polling.look()

  async #read() {
    try {
      const { hosts } = await guardedJsonRequest(this.ctl, 'GET', `${remoteAssistancePath}/hosts`)
      if (!Array.isArray(hosts)) throw new Error('无法读取电脑列表，请重试。')
      const usable = readHostRows(hosts).filter(supportsRemoteDesktop)
      this.change({ hosts: usable, isLoaded: true, error: undefined })
    } catch (error) {
      // A failed read empties the list instead of keeping the old one. `isLoaded` turns true here
      // as well, which tells a failure apart from a first read that is still under way.
      this.change({ hosts: [], isLoaded: true, error: errorMessage(error) })
    }
  }
}

export const assistComputersFor = perSignIn((ctl: LateController) => new AssistComputers(ctl))
