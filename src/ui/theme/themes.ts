import { useSyncExternalStore } from 'react'
import { keyValue, watchKeyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import { applyStatusBarColor } from './statusBar.ts'
import {
  defaultTheme,
  legacyThemes,
  type ThemeId,
  themeColorOf,
  themeStorageKey,
  themes,
} from './themeTable.ts'

const isThemeId = (id: string | undefined): id is ThemeId => themes.some((theme) => theme.id === id)
const isLegacy = (id: string | undefined) => legacyThemes.some((legacy) => legacy === id)

function storedTheme(): ThemeId {
  const stored = keyValue.get(themeStorageKey)
  if (isLegacy(stored)) keyValue.set(themeStorageKey, defaultTheme)
  return isThemeId(stored) ? stored : defaultTheme
}

let theme = storedTheme()
const listeners = new Listeners()

export const currentTheme = () => theme

export function setTheme(id: string) {
  theme = isThemeId(id) ? id : defaultTheme
  keyValue.set(themeStorageKey, theme)
  applyTheme(theme)
  listeners.tell()
}

export const useTheme = () => [useSyncExternalStore(listeners.add, currentTheme), setTheme] as const

/** Shows the theme: page colours at once, the system's status bar as soon as the new styles hold. */
function applyTheme(id: ThemeId) {
  document.documentElement.dataset.theme = id
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', themeColorOf(id))
  applyStatusBarColor(pageBackgroundColor())
  requestAnimationFrame(() => applyStatusBarColor(pageBackgroundColor()))
}

/** The page's ground as the stylesheet has it now. */
export function pageBackgroundColor() {
  try {
    const computed = getComputedStyle(document.documentElement).getPropertyValue('--bg-soft').trim()
    if (computed) return computed
  } catch {
    // The table below knows the colour too.
  }
  return themeColorOf(theme)
}

/** Six colours of the theme as #rrggbb, for pages that are drawn outside the app's own stylesheet. */
export function currentThemeColors() {
  const style = getComputedStyle(document.documentElement)
  const color = (name: string) => style.getPropertyValue(name).trim()
  return {
    background: color('--bg-soft'),
    surface: color('--surface'),
    text: color('--text'),
    textDim: color('--text-dim'),
    accent: color('--accent-text'),
    border: color('--border'),
  }
}

/** Follows a window of an older version that still stores one of its theme names. */
export const watchLegacyTheme = () =>
  watchKeyValue((key, written) => {
    if (key !== themeStorageKey || !isLegacy(written)) return
    const stored = keyValue.get(themeStorageKey)
    if (isLegacy(stored) || stored === defaultTheme) setTheme(defaultTheme)
  })

if (globalThis.document) applyTheme(theme)
