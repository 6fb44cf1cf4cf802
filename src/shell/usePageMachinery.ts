/*
 * Starts page-wide listeners and guards once, when the component that calls the hook mounts. The
 * empty dependency lists keep rerenders from installing them again.
 */
import { useEffect } from 'react'
import { deliverMiniappDeepLink } from '#miniapps/host/deepLinks.ts'
import { onSystemBack } from '#platform/appLifecycle.ts'
import { watchAppUrlOpen } from '#platform/appLinks.ts'
import { isIos } from '#platform/native.ts'
import { installDoubleTapGuard } from '#ui/gestures/doubleTaps.ts'
import { installIosEdgeGestureBridge } from '#ui/gestures/edgeClaim.ts'
import { keepTapsWithTheirPress } from '#ui/gestures/movedTaps.ts'
import { installIosTapRescue } from '#ui/gestures/tapRescue.ts'
import { useOverlayHaptics } from '#ui/haptics.ts'
import { keepFocusedFieldVisible } from '#ui/keyboard/focusedField.ts'
import { trackKeyboardViewport } from '#ui/keyboard/trackViewport.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { findLostFocus } from '#ui/layers/lostFocus.ts'

/** Installs what every screen stands on, the first one included: keyboard, Back and gestures. */
export function usePageMachinery() {
  // The arrow has no braces, so what the call returns goes to React as the effect's cleanup;
  // adding braces without `return` would lose it.
  useEffect(() => trackKeyboardViewport(window.visualViewport), [])
  useEffect(() => keepFocusedFieldVisible(window.visualViewport), [])
  useEffect(() => findLostFocus(), [])
  useOverlayHaptics()
  // The system's Back goes to the same `dispatchBack` that the native tab bar tries first.
  useEffect(() => onSystemBack(dispatchBack), [])
  useEffect(() => installDoubleTapGuard(), [])
  useEffect(() => keepTapsWithTheirPress(), [])
  useEffect(() => installIosEdgeGestureBridge(), [])
  // Off iOS the effect returns undefined, so nothing is installed or cleaned up.
  useEffect(() => (isIos ? installIosTapRescue(document) : undefined), [])
  useEffect(() => (isIos ? watchAppUrlOpen(deliverMiniappDeepLink) : undefined), [])
}
