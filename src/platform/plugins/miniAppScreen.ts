import type { PluginListenerHandle } from '@capacitor/core'
import { nativePlugin } from '../native.ts'

export interface ScreenLeaseRequest {
  orientation: string
  runId: string
  hideSystemStatus?: boolean
}

/** What the shell tells of the screen while a mini-app holds it. */
export type ScreenLeaseState = Record<string, unknown>

export interface MiniAppScreenPlugin {
  acquire(request: ScreenLeaseRequest): Promise<ScreenLeaseState>
  release(lease: { runId: string }): Promise<unknown>
  ping(lease: { runId: string }): Promise<unknown>
  getState(): Promise<ScreenLeaseState>
  /** Android only: colours the header and says what lies under it. */
  setHeaderChrome(chrome: {
    color: string
    glass: boolean
    chatBottom: boolean
    darkIcons: boolean
  }): Promise<unknown>
  addListener(
    event: 'screenChanged',
    listener: (state: ScreenLeaseState) => void,
  ): Promise<PluginListenerHandle>
}

let handle: MiniAppScreenPlugin | undefined

export function nativeMiniAppScreenPlugin() {
  handle ??= nativePlugin<MiniAppScreenPlugin>('MiniAppScreen')
  return handle
}
