import { isNativeApp } from '#platform/native.ts'

/** Whether a field that gets the focus brings up a keyboard on the screen. */
export const hasTouchKeyboard = () =>
  isNativeApp || (Boolean(window.visualViewport) && matchMedia('(pointer: coarse)').matches)
