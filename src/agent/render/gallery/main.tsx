/*
 * Starts the gallery page, with theme, language and font scale read from the query string and
 * falling back to `lark`, `zh` and `1`.
 */
import '#ui/theme/themes.css'
import '#ui/theme/scales.css'
import '#ui/theme/base.css'
import { createRoot } from 'react-dom/client'
import { type Locale, setLocale, textsReady } from '#i18n/locale.ts'
import { setTheme } from '#ui/theme/themes.ts'
import { Gallery } from './Gallery.tsx'

const { theme = 'lark', lang = 'zh', scale = '1' } = Object.fromEntries(new URLSearchParams(location.search))
setTheme(theme)
setLocale(lang as Locale)
document.documentElement.style.setProperty('--im-font-scale', scale)
await textsReady()
createRoot(document.getElementById('root')!).render(<Gallery />)
