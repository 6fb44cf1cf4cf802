/*
 * Passes the state of tabs and back button to a native bar through `update`, and hears of choices
 * made there as `action` events.
 */
import type { PluginListenerHandle } from '@capacitor/core'
import { isIos, nativePlugin } from '../native.ts'

export interface DuoNavigationState {
  visible: boolean
  side: 'left' | 'right'
  /** The id of the selected tab. */
  selected: string
  backVisible: boolean
  backTitle: string
  accent: string
  tabs: readonly { id: string; title: string; badge?: string; dot?: boolean }[]
}

export interface DuoNavigationPlugin {
  /**
   * Hiding takes `visible: false` alone; showing takes the full state, since the type allows no
   * partial one.
   */
  update(state: DuoNavigationState | { visible: false }): Promise<unknown>
  addListener(
    event: 'action',
    listener: (action: { back?: true; tab?: string }) => void,
  ): Promise<PluginListenerHandle>
}

let handle: DuoNavigationPlugin | undefined

/** The native navigation bar of iOS devices with two displays. */
export function duoNavigationPlugin() {
  // A found plug-in is kept for later calls; an undefined one is looked up again. Off iOS the
  // answer stays undefined.
  if (isIos) handle ??= nativePlugin<DuoNavigationPlugin>('DuoNavigation')
  return handle
}
