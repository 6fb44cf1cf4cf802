import { useSyncExternalStore } from 'react'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { type EnglishTable, EnglishTexts } from './englishTexts.ts'

export { fillPlaceholders }

export type Locale = 'zh' | 'en'

/** Both names are shown as they stand, whatever the language. */
export const languageOptions = [
  { id: 'zh', label: '中文', native: '简体中文' },
  { id: 'en', label: 'English', native: 'English' },
] as const satisfies readonly { id: Locale; label: string; native: string }[]

const storageKey = 'tovra.locale'

/** The stored choice, else Chinese for whoever's phone speaks any Chinese, else English. */
export function initialLocale(store: KeyValueStore, preferred: string | undefined): Locale {
  const stored = store.get(storageKey)
  if (stored === 'zh' || stored === 'en') return stored
  return preferred?.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

let locale = initialLocale(keyValue, globalThis.navigator?.language)
let translate: Translate
const listeners = new Listeners()
const textListeners = new Listeners()
const english = new EnglishTexts(() => renewTexts())

export const currentLocale = () => locale

export function setLocale(next: Locale) {
  if (next === locale) return
  locale = next
  keyValue.set(storageKey, next)
  markDocument()
  renewTexts()
  listeners.tell()
  if (next === 'en') void english.loadAll()
}

export const useLocale = (): Locale => useSyncExternalStore(listeners.add, currentLocale, currentLocale)

/** The text in the user's language; a text without English stays Chinese. */
export const tr: Translate = (chinese) => translate(chinese)

/** `tr` for components: a change of language gives a new function and with it a redraw. */
export const useTr = (): Translate =>
  useSyncExternalStore(
    textListeners.add,
    () => translate,
    () => translate,
  )

const translatorOf =
  (table: EnglishTable): Translate =>
  (chinese) =>
    (locale === 'en' ? english.get(chinese, table) : undefined) ?? chinese

export const translateViewerText = translatorOf('attention')
/** For `src/remote/remoteTr.ts`, which knows what to say where this has nothing. */
export const remoteWord = translatorOf('remoteWords')
/** For `src/workbench/texts/workbenchTr.ts`, which knows what to say where this has nothing. */
export const workbenchWord = translatorOf('workbenchWords')
/** For `src/miniapps/miniAppText.ts`, which knows what to say where this has nothing. */
export const miniAppWord = translatorOf('miniapps')
/** For `src/notebook/notebookTr.ts`, which knows what to say where this has nothing. */
export const notebookWord = translatorOf('notebook')

const whenEnglish = (load: () => Promise<void>) => async () => {
  if (locale === 'en') await load()
}

/** Resolves when the screens before the sign-in can be drawn. */
export const firstTextsReady = whenEnglish(english.loadFirst)

/** Resolves when every screen can be drawn. */
export const textsReady = whenEnglish(english.loadAll)

/** Fetches the English texts ahead of a choice, so that choosing English shows at once. */
export const prepareEnglish = english.loadAll

function renewTexts() {
  translate = locale === 'en' ? (chinese) => english.get(chinese) ?? chinese : (chinese) => chinese
  textListeners.tell()
}

function markDocument() {
  if (!globalThis.document) return
  document.documentElement.lang = locale === 'zh' ? 'zh-CN' : 'en'
  document.title = locale === 'zh' ? 'Pemberlo · 手机接力' : 'Pemberlo · Phone relay'
}

markDocument()
renewTexts()
