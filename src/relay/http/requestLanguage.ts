import type { Translate } from '#shared/text/translate.ts'

/** The user's language, in which the relay answers and requests report their failures. */
interface RequestLanguage {
  locale(): string
  tr: Translate
}

let language: RequestLanguage = { locale: () => 'zh', tr: (chinese) => chinese }

/** To be called once at the start of the app: the language tables lie above this floor. */
export function setRequestLanguage(next: RequestLanguage) {
  language = next
}

export const requestLanguage = () => language
