import { useEffect } from 'react'
import { minimizeApp, onAppActiveChange, onHardwareBack } from '#platform/appLifecycle.ts'
import { isIos } from '#platform/native.ts'
import {
  setAppForeground,
  startBackgroundService,
  stopBackgroundService,
} from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/back.ts'
import { installIosEdgeGestureBridge } from '#ui/gestures/edgeClaim.ts'
import { installIosTapRescue } from '#ui/gestures/tapRescue.ts'
import { useOverlayHaptics } from '#ui/haptics.ts'
import { keepFocusedFieldVisible } from '#ui/keyboard/focusedField.ts'
import { installIframeFocusBridge } from '#ui/keyboard/nativeKeyboard.ts'
import { trackKeyboardViewport } from '#ui/keyboard/trackViewport.ts'

/** Installs what the whole app stands on: keyboard, Back, gestures, foreground and background. */
export function useAppMachinery(ctl: MultiNodeController, status: string) {
  useEffect(() => trackKeyboardViewport(window.visualViewport), [])
  useEffect(() => keepFocusedFieldVisible(window.visualViewport), [])
  useOverlayHaptics()
  useEffect(
    () =>
      onHardwareBack(() => {
        if (!dispatchBack()) void minimizeApp()
      }),
    [],
  )
  useEffect(() => installIosEdgeGestureBridge(), [])
  useEffect(() => (isIos ? installIosTapRescue(document) : undefined), [])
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
