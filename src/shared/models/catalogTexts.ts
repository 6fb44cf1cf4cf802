import { isRecord } from '../records.ts'
import { hasControlCharacter } from '../text/controlCharacters.ts'

/** One text in several languages, by canonical language tag in lower case. */
export type LocaleTexts = Record<string, string>

const keyMaxLength = 100

/** The trimmed text, when it says something, fits and holds no control character. */
export function cleanText(value: unknown, maxLength: number): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  return text && text.length <= maxLength && !hasControlCharacter(text) ? text : undefined
}

/** The key of a model or provider. */
export function parseCatalogKey(value: unknown): string | undefined {
  const key = cleanText(value, keyMaxLength)
  return key && /^[a-z0-9][a-z0-9._-]*$/.test(key) ? key : undefined
}

function canonicalLocale(tag: string): string | undefined {
  try {
    return Intl.getCanonicalLocales(tag.trim().replaceAll('_', '-'))[0]?.toLowerCase()
  } catch {
    return undefined
  }
}

/** One bad text or tag, or two tags for one language, spoil them all. */
export function parseLocaleTexts(value: unknown, maxLength: number): LocaleTexts | undefined {
  if (!isRecord(value)) return
  const texts = new Map<string, string>()
  for (const [tag, given] of Object.entries(value)) {
    const locale = canonicalLocale(tag)
    const text = cleanText(given, maxLength)
    if (!locale || !text || texts.has(locale)) return
    texts.set(locale, text)
  }
  return Object.fromEntries([...texts].sort(([a], [b]) => a.localeCompare(b, 'en')))
}

/** The translation that comes closest to the language; Chinese readers get the Chinese text otherwise. */
export function localizedText(
  text: string,
  locale: string,
  translations: LocaleTexts = {},
  englishFallback?: string,
): string {
  const parts = (canonicalLocale(locale) ?? 'zh').split('-')
  for (let length = parts.length; length > 0; length--) {
    const tag = parts.slice(0, length).join('-')
    if (Object.hasOwn(translations, tag)) return translations[tag]!
  }
  const chinese = translations.zh ?? text
  return parts[0] === 'zh' ? chinese : (translations.en ?? englishFallback ?? chinese)
}
