import type { WatchAuthPayload, WatchBridge } from '#platform/plugins/watchBridge.ts'
import { watchBridge } from '#platform/plugins/watchBridge.ts'
import { httpToWsUrl } from '#relay/http/addresses.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

export type WatchedSession = Pick<
  MultiNodeController,
  'account' | 'e2eKeyB64' | 'host' | 'httpAuth' | 'primaryNode' | 'relayUrl' | 'username'
>

const trimmed = (text: string | undefined) => text?.trim() ?? ''
const withoutEndSlashes = (url: string | undefined) => withoutEnding(trimmed(url), '/')

/** What the watch is told of the sign-in; nothing while there is none. */
export function watchAuthPayload(ctl: WatchedSession): WatchAuthPayload | undefined {
  const auth = ctl.httpAuth()
  const token = trimmed(auth?.token)
  const httpBase = withoutEndSlashes(auth?.base)
  if (!token || !httpBase) return undefined
  return {
    token,
    httpBase,
    wsUrl: withoutEndSlashes(ctl.relayUrl) || httpToWsUrl(httpBase),
    account: trimmed(ctl.account),
    username: trimmed(ctl.username),
    e2eKeyB64: trimmed(ctl.e2eKeyB64),
    primaryNode: trimmed(ctl.primaryNode),
    selectedHost: trimmed(ctl.host),
  }
}

/** The watch beside an iPhone: it is told of the sign-in, and tells what was tapped on it. */
export class WatchLink {
  /** What it was told last. Memory only, for the account's key is in it. */
  #lastWatchAuth = ''

  constructor(private readonly bridge: () => WatchBridge | undefined) {}

  /** Tells it the sign-in if that has changed; what fails is told again the next time. */
  async syncWatchAuth(ctl: WatchedSession) {
    const bridge = this.bridge()
    const record = watchAuthPayload(ctl)
    const text = JSON.stringify(record)
    if (!bridge || !record || text === this.#lastWatchAuth) return
    this.#lastWatchAuth = text
    try {
      await bridge.syncAuth(record)
    } catch {
      if (this.#lastWatchAuth === text) this.#lastWatchAuth = ''
    }
  }

  /** Has it forget the sign-in. */
  async clearWatchAuth() {
    this.#lastWatchAuth = ''
    await this.bridge()
      ?.clearAuth()
      .catch(() => {})
  }

  /** Hands over each place that is tapped there, and the one that started the app; the answer ends that. */
  listenWatchRoutes(handle: (route: string) => void) {
    const bridge = this.bridge()
    let isActive = true
    let remove = () => {}
    const take = (event: { route?: unknown } | undefined) => {
      if (isActive && typeof event?.route === 'string' && event.route) handle(event.route)
    }
    const start = async (bridge: WatchBridge) => {
      const registration = await bridge.addListener('watchRoute', take)
      remove = () => void registration.remove().catch(() => {})
      if (isActive) take(await bridge.takePendingRoute())
      else remove()
    }
    if (bridge) start(bridge).catch(() => {})
    return () => {
      isActive = false
      remove()
    }
  }
}

export const watchLink = new WatchLink(watchBridge)
