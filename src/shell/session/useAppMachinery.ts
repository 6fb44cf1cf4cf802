import { useEffect } from 'react'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import {
  setAppForeground,
  startBackgroundService,
  stopBackgroundService,
} from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { installIframeFocusBridge } from '#ui/keyboard/nativeKeyboard.ts'

/** Installs what a session needs beyond its page: foreground, background and pages within the page. */
export function useAppMachinery(ctl: MultiNodeController, status: string) {
  useEffect(() => installIframeFocusBridge(), [])
  useEffect(
    () =>
      onAppActiveChange((active) => {
        void setAppForeground(active)
        if (!active) return
        ctl.rearmRuns()
        ctl.reconnect()
      }),
    [ctl],
  )
  useEffect(() => {
    if (status === 'online' || status === 'pending') void startBackgroundService()
    else if (status === 'disconnected' || status === 'denied') void stopBackgroundService()
  }, [status])
}
