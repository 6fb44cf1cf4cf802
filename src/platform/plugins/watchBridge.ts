import type { PluginListenerHandle } from '@capacitor/core'
import { isIos, nativePlugin } from '../native.ts'

/** What the watch needs to reach the relay by itself. It holds the token and the account's key: never store or log it. */
export interface WatchAuthPayload {
  token: string
  httpBase: string
  wsUrl: string
  account: string
  username: string
  e2eKeyB64: string
  primaryNode: string
  selectedHost: string
}

/** The watch beside an iPhone. */
export interface WatchBridge {
  syncAuth(record: WatchAuthPayload): Promise<unknown>
  clearAuth(): Promise<unknown>
  /** What was tapped there while nobody listened here. */
  takePendingRoute(): Promise<{ route?: unknown } | undefined>
  addListener(
    event: 'watchRoute',
    listener: (event: { route?: unknown }) => void,
  ): Promise<PluginListenerHandle>
}

export const watchBridge = () => (isIos ? nativePlugin<WatchBridge>('WatchBridge') : undefined)
