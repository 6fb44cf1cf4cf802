import type { Locale } from '#i18n/locale.ts'

interface Language {
  zh: string
  en: string
  /** What its speakers call it, in all ways of writing. */
  native: string
}

const languages: Record<string, Language> = {
  zh: { zh: '中文', en: 'Chinese', native: '中文' },
  en: { zh: '英语', en: 'English', native: 'English' },
  ja: { zh: '日语', en: 'Japanese', native: '日本語' },
  de: { zh: '德语', en: 'German', native: 'Deutsch' },
  fr: { zh: '法语', en: 'French', native: 'Français' },
  es: { zh: '西班牙语', en: 'Spanish', native: 'Español' },
  id: { zh: '印度尼西亚语', en: 'Indonesian', native: 'Bahasa Indonesia' },
  pt: { zh: '葡萄牙语', en: 'Portuguese', native: 'Português' },
  ko: { zh: '韩语', en: 'Korean', native: '한국어' },
  tr: { zh: '土耳其语', en: 'Turkish', native: 'Türkçe' },
  ms: { zh: '马来语', en: 'Malay', native: 'Bahasa Melayu' },
  nl: { zh: '荷兰语', en: 'Dutch', native: 'Nederlands' },
  ro: { zh: '罗马尼亚语', en: 'Romanian', native: 'Română' },
  pl: { zh: '波兰语', en: 'Polish', native: 'Polski' },
  cs: { zh: '捷克语', en: 'Czech', native: 'Čeština' },
  ar: { zh: '阿拉伯语', en: 'Arabic', native: 'العربية' },
  th: { zh: '泰语', en: 'Thai', native: 'ไทย' },
  vi: { zh: '越南语', en: 'Vietnamese', native: 'Tiếng Việt' },
  ru: { zh: '俄语', en: 'Russian', native: 'Русский' },
  it: { zh: '意大利语', en: 'Italian', native: 'Italiano' },
  'yue-CN': { zh: '粤语', en: 'Cantonese', native: '廣東話 广东话 粵語' },
  'sh-CN': { zh: '上海话', en: 'Shanghainese', native: '上海閒話 上海闲话 上海話' },
}

export const languageCodes = Object.keys(languages)

const known = (code: string) => (Object.hasOwn(languages, code) ? languages[code] : undefined)

/** The name in the user's language; a language that nobody here knows keeps its code. */
export const languageName = (code: string, locale: Locale) => known(code)?.[locale] ?? code

/** Whether a search finds the language by its code or any of its names. */
export function isFoundLanguage(code: string, search: string) {
  const { zh = '', en = '', native = '' } = known(code) ?? {}
  return [code, zh, en, native].join(' ').toLowerCase().includes(search.trim().toLowerCase())
}
