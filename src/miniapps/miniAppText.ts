import { miniAppWord, tr, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

const wordedBy =
  (tr: Translate): Translate =>
  (chinese) => {
    const own = miniAppWord(chinese)
    return own === chinese ? tr(chinese) : own
  }

/** Like `tr`, but in the words of the small apps, which stand in `i18n/english/miniapps.ts`. */
export const miniAppText = wordedBy(tr)

/** The same for components: a change of language gives a new function and with it a redraw. */
export const useMiniAppText = (): Translate => wordedBy(useTr())
