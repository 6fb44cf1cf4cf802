/*
 * Decides whether the desktop fills a lying screen, and brings that about. The wish, or the
 * default of the display, gives fullscreen; an effect then holds a native screen lease for as long
 * as that stays true, while a plain page uses the browser's fullscreen instead. A refusal or loss
 * comes back as a wish of false with a notice.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { nativeMiniAppScreenPlugin, type ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { readIpadKeyboardOverlap, subscribeIpadKeyboard } from '#ui/keyboard/nativeKeyboard.ts'
import { useDuoDisplayMode } from '#ui/screen/duoDisplay.ts'
import { createMiniAppScreenAdapter } from '#ui/screen/screenLease.ts'
import { useNativeMiniAppScreenState } from '#ui/screen/screenState.ts'
import { useHiddenStatusBar } from '#ui/theme/useHiddenStatusBar.ts'
import type { ScreenFacts } from '../layout/viewLayout.ts'
import { enterPageFullscreen, leavePageFullscreen, onPageFullscreenLeft } from './pageFullscreen.ts'
import { screenFactsOf } from './screenFacts.ts'

let lastRun = 0

/**
 * Has the phone lie while the desktop fills its screen, which somebody wishes for; on an unfolded phone that is the
 * usual. The notice tells why it doesn't.
 */
export function useLandscape() {
  const plugin = nativeMiniAppScreenPlugin()
  const native = useNativeMiniAppScreenState(plugin)
  const display = useDuoDisplayMode()
  const [wish, setWish] = useState<{ display: typeof display; enabled?: boolean; notice?: string }>({
    display,
  })
  const [lease, setLease] = useState<ScreenLeaseState>()
  const keyboardOverlap = useSyncExternalStore(subscribeIpadKeyboard, readIpadKeyboardOverlap)
  // Set while rendering, so React starts over before any effect acts on a wish made for the other
  // display. Its notice goes too, and the default applies again.
  if (wish.display !== display) setWish({ display })

  // With a plugin, nothing is asked for until its first state is there.
  const isKnown = !plugin || native !== undefined
  const isInner = display === 'inner'
  const isDuo = display !== undefined
  // An explicit false wins over the inner display's default; only undefined falls back to it.
  const fullscreen = isKnown && (wish.enabled ?? isInner)
  useHiddenStatusBar(isKnown && !isDuo)

  useEffect(() => {
    if (!fullscreen) return
    let isWanted = true
    const giveUp = (notice: string) => isWanted && setWish({ display, enabled: false, notice })
    if (!plugin) {
      if (isDuo) giveUp('当前环境无法自动横屏，请转动设备查看。')
      return
    }
    const adapter = createMiniAppScreenAdapter(plugin, (state) => {
      // On the inner display a system that manages orientation itself is no refusal, since the
      // picture can be turned by displayRotation.
      const isRefused = !state.supported || (state.reason === 'orientation-system-managed' && !isInner)
      if (state.reason === 'screen-lease-lost') giveUp('横屏控制已结束，可重新开启。')
      else if (isRefused) giveUp('系统暂不允许横屏，已保留当前方向。')
      else setLease(state)
    })
    // The counter keeps two runs apart that start in the same millisecond.
    const runId = `remote-desktop-${Date.now()}-${++lastRun}`
    adapter
      .acquire('landscape', runId, isDuo ? { hideSystemStatus: false } : {})
      .catch(() => giveUp('无法开启横屏，已保留当前方向。'))
    return () => {
      // Comes before the disposal, so nothing that this run still reports can undo a newer wish.
      isWanted = false
      void adapter.dispose()
    }
  }, [plugin, fullscreen, display, isDuo, isInner])

  useEffect(() => {
    if (plugin) return
    const stop = onPageFullscreenLeft(() => setWish((old) => ({ ...old, enabled: false })))
    return () => {
      stop()
      leavePageFullscreen()
    }
  }, [plugin])

  const setFullscreen = (enabled: boolean) => {
    setWish({ display, enabled })
    if (plugin) return
    // Called from the user's own action and not from an effect, because browsers grant fullscreen
    // only upon a gesture.
    if (enabled) void enterPageFullscreen()
    else leavePageFullscreen()
  }

  const state = [native, lease].find((known) => known?.supported)
  const { viewport } = state ?? {}
  // A viewport of 669 by 951 is turned by 90; once the system itself lies, at 951 by 669, it stays
  // at 0.
  const isTurned = isInner && fullscreen && viewport !== undefined && viewport.height > viewport.width
  const screen: ScreenFacts = {
    ...screenFactsOf(state, isDuo),
    nativeKeyboardOverlap: keyboardOverlap,
    displayRotation: isTurned ? 90 : 0,
  }
  return { screen, fullscreen, notice: wish.notice, setFullscreen }
}
