import { miniAppWord, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

/** Like `useTr`, but in the words of the small apps, which stand in `i18n/english/miniapps.ts`. */
export function useMiniAppText(): Translate {
  const tr = useTr()
  return (chinese) => {
    const own = miniAppWord(chinese)
    return own === chinese ? tr(chinese) : own
  }
}
