import { useEffect } from 'react'
import { applyStatusBarColor, hideStatusBar } from './statusBar.ts'
import { pageBackgroundColor } from './themes.ts'

/** Hides the system's status bar while a full-screen viewer is open. */
export function useHiddenStatusBar(enabled = true) {
  useEffect(() => {
    if (!enabled) return
    const show = hideStatusBar()
    return () => {
      show()
      applyStatusBarColor(pageBackgroundColor())
    }
  }, [enabled])
}
