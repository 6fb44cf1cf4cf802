import { nativePlugin } from '../native.ts'

/**
 * Carries the requests of mini apps to their authors' servers, out of the page's reach. Its failures have a `code` and,
 * in `data.status`, an HTTP status. `scopeId` names whoever asks, so that several can be served apart.
 */
export interface MiniAppNetworkPlugin {
  install(order: {
    scopeId: string
    account: string
    /** The relay's word for this launch: where to it may send, and what it must never reach. */
    authorization: object
    lifetimeMs: number
    /** Texts that no request may carry. */
    blockedCredentials: string[]
  }): Promise<unknown>
  request(order: {
    scopeId: string
    appId: string
    launchId: string
    requestId: string
    request: object
  }): Promise<unknown>
  cancel(order: { scopeId: string; requestId: string }): Promise<unknown>
  /** Drops what it holds for one launch, or for all of them. */
  release(order: { scopeId: string; launchId?: string }): Promise<unknown>
  revoke(order: { scopeId: string; appId: string; revision: number }): Promise<unknown>
}

/** Nothing in a browser, where mini apps have no network. */
export const miniAppNetworkPlugin = () => nativePlugin<MiniAppNetworkPlugin>('MiniAppNetwork')
