/*
 * Mirrors the app's navigation into a native bar and hands its actions back to the caller. Each
 * render packs what is to be shown into one string, and an effect sends it on when that string or
 * the plug-in changes. A failed update makes the hook answer false, until a later update succeeds.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { type DuoNavigationState, duoNavigationPlugin } from '#platform/plugins/duoNavigation.ts'
import { useAnyModalOpen } from '../layers/openLayers.ts'
import type { RailSide } from './duoDisplay.ts'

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
  const isCovered = useAnyModalOpen()

  // Sees the handlers of the latest render, so the listener stays registered when they change.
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

  // Strings compare by value: a new but equal `tabs` array sends no update.
  const state = JSON.stringify({
    visible: side !== undefined && visible && !isCovered,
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
