import { useEffect, useEffectEvent, useState } from 'react'
import { isIos } from '#platform/native.ts'
import { type DuoNavigationState, duoNavigationPlugin } from '#platform/plugins/duoNavigation.ts'
import type { RailSide } from './duoDisplay.ts'
import { useModalOverlayCount, useModalOverlayWatch } from './modalCount.ts'

interface Navigation extends Omit<DuoNavigationState, 'visible' | 'side'> {
  side: RailSide | undefined
  visible?: boolean
  onTab: (id: string) => void
  onBack: () => void
}

/** Feeds the native navigation bar; false where the app has to draw its own rail. */
export function useDuoNavigation({ side, visible = true, onTab, onBack, ...shown }: Navigation) {
  const plugin = duoNavigationPlugin()
  const [failed, setFailed] = useState(false)
  useModalOverlayWatch(isIos && side !== undefined)
  const modals = useModalOverlayCount()

  const act = useEffectEvent(({ back, tab }: { back?: true; tab?: string }) => {
    if (back) onBack()
    else if (tab !== undefined) onTab(tab)
  })
  useEffect(() => {
    if (!plugin) return
    const registration = plugin.addListener('action', (action) => act(action))
    return () => {
      registration.then((handle) => handle.remove()).catch(() => {})
      plugin.update({ visible: false }).catch(() => {})
    }
  }, [plugin])

  const state = JSON.stringify({
    visible: side !== undefined && visible && modals === 0,
    side: side ?? 'right',
    selected: shown.selected,
    backVisible: shown.backVisible,
    backTitle: shown.backTitle,
    accent: shown.accent,
    tabs: shown.tabs,
  } satisfies DuoNavigationState)
  useEffect(() => {
    if (!plugin) return
    plugin.update(JSON.parse(state)).then(
      () => setFailed(false),
      (error: unknown) => {
        setFailed(true)
        console.warn(`[duo-navigation] native bar failed: ${error instanceof Error ? error.message : error}`)
        plugin.update({ visible: false }).catch(() => {})
      },
    )
  }, [plugin, state])

  return plugin !== undefined && !failed && side !== undefined
}
