import { currentLocale, type Locale } from '#i18n/locale.ts'
import { currentThemeColors } from '#ui/theme/themes.ts'

export interface FormLook {
  locale: Locale
  palette?: Record<string, string>
}

/** What the phone's own form is told, so that it speaks and looks like the app. */
export function formLook(): FormLook {
  const { background, surface, text, textDim, border, accent } = currentThemeColors()
  const colors = { bg: background, card: surface, ink: text, dim: textDim, edge: border, accent }
  const known = Object.entries(colors).filter(([, color]) => /^#[\da-f]{6}$/i.test(color))
  return { locale: currentLocale(), ...(known.length > 0 && { palette: Object.fromEntries(known) }) }
}
