import { useContext, useEffect } from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { applyStatusBarColor, hideStatusBar } from './statusBar.ts'
import { pageBackgroundColor } from './themes.ts'

/** Hides the system's status bar while a full-screen viewer is open and in sight. */
export function useHiddenStatusBar(enabled = true) {
  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    if (!enabled || !isShown) return
    const show = hideStatusBar()
    return () => {
      show()
      applyStatusBarColor(pageBackgroundColor())
    }
  }, [enabled, isShown])
}
