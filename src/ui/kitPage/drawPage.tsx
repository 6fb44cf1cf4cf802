/*
 * Draws a given page after setting theme, language and font scale from the address, so that one
 * address gives one look.
 */
import '../theme/themes.css'
import '../theme/scales.css'
import '../theme/base.css'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { type Locale, setLocale, textsReady } from '#i18n/locale.ts'
import { setTheme } from '../theme/themes.ts'

/** Draws a page of samples as its address asks: ?theme=dark&lang=en&scale=2.4 */
export async function drawPage(page: ReactNode) {
  // Defaults apply to absent names; an empty value stays empty, and of duplicates the last wins.
  const {
    theme = 'lark',
    lang = 'zh',
    scale = '1',
  } = Object.fromEntries(new URLSearchParams(location.search))
  setTheme(theme)
  setLocale(lang as Locale)
  document.documentElement.style.setProperty('--im-font-scale', scale)
  await textsReady()
  createRoot(document.getElementById('root')!).render(page)
}
