/*
 * Turns the tabs, their badges and the Back state into one description for `useDuoNavigation`, and
 * passes its events back to the caller. The bar is hidden while the keyboard is open.
 */
import { useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import { dispatchBack, useAnySubscreenOpen } from '#ui/layers/back.ts'
import type { RailSide } from '#ui/screen/duoDisplay.ts'
import { useDuoNavigation } from '#ui/screen/duoNavigation.ts'
import { useTheme } from '#ui/theme/themes.ts'
import { type MainTabId, mainTabs } from './mainTabs.ts'

interface Navigation {
  side: RailSide | undefined
  selected: MainTabId
  /** What waits in each tab. */
  badges: Partial<Record<MainTabId, number>>
  /** Where something is new though nothing waits. */
  hasNews: Partial<Record<MainTabId, boolean>>
  onTab: (tab: MainTabId) => void
  onBack: () => void
}

/** Shows the tabs in the native bar of devices that have one; false where the app draws them itself. */
export function useNativeTabs({ side, selected, badges, hasNews, onTab, onBack }: Navigation) {
  'use no memo'
  // The directive above opts out of React Compiler's memoization, so the accent is read from the
  // computed styles on every render.
  const tr = useTr()
  useTheme()
  const keyboardOpen = useSyncExternalStore(subscribeKeyboardState, () => getKeyboardState().open)
  return useDuoNavigation({
    side,
    selected,
    visible: !keyboardOpen,
    backVisible: useAnySubscreenOpen(),
    backTitle: tr('返回'),
    accent: getComputedStyle(document.documentElement).getPropertyValue('--accent').trim(),
    tabs: mainTabs.map(({ id, label }) => {
      const count = badges[id] ?? 0
      // A count goes before news: 120 gives `99+`, 3 gives `3`, and 0 gives a dot only with news.
      const badge = count > 0 ? { badge: count > 99 ? '99+' : String(count) } : hasNews[id] && { dot: true }
      return { id, title: tr(label), ...badge }
    }),
    onTab: (id) => {
      // An id that isn't among the offered tabs is ignored.
      const tab = mainTabs.find((tab) => tab.id === id)
      if (tab) onTab(tab.id)
    },
    onBack: () => {
      // The caller's own Back runs only if `dispatchBack` returns something falsy.
      if (!dispatchBack()) onBack()
    },
  })
}
