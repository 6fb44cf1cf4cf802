import type { PluginListenerHandle } from '@capacitor/core'
import { isNativeApp, nativePlugin } from '../native.ts'

export type ScreenOrientationName = 'portrait' | 'landscape'

export interface ScreenLeaseRequest {
  /** "auto" leaves it to whoever holds the phone. */
  orientation: ScreenOrientationName | 'auto'
  runId: string
  hideSystemStatus?: boolean
}

/** What the shell tells of the screen; `null` stands for a thing that the device has but not now. */
export interface ScreenLeaseState {
  /** The shell controls the screen. */
  supported: boolean
  orientation: ScreenOrientationName
  insets: { top: number; right: number; bottom: number; left: number }
  viewport?: { width: number; height: number }
  /** Where the navigation of a device with two displays stands. */
  rail?: { side?: 'left' | 'right' | null } | null
  /** Handed on to the remote desktop as it is. */
  occlusions?: unknown
  duoDisplay?: 'outer' | 'inner' | null
  reason?: string
  /** The lease that the state belongs to. */
  runId?: string
  /** Sandboxed frames run apart from the app: one that hangs doesn't take it along. */
  framesIsolated?: boolean
}

export interface MiniAppScreenPlugin {
  acquire(request: ScreenLeaseRequest): Promise<ScreenLeaseState>
  release(lease: { runId: string }): Promise<unknown>
  /** Fails once the lease is gone. */
  ping(lease: { runId: string }): Promise<unknown>
  getState(): Promise<ScreenLeaseState | undefined>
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

/** A foreign page that hangs takes the app along, unless the phone runs such frames apart. Browsers do. */
export async function runsFramesApart() {
  if (!isNativeApp) return true
  const state = await nativeMiniAppScreenPlugin()
    ?.getState()
    .catch(() => undefined)
  return state?.framesIsolated === true
}
