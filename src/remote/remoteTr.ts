import { currentLocale, remoteWord, tr, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

const wordedBy =
  (translate: Translate): Translate =>
  (chinese) => {
    const own = currentLocale() === 'en' ? remoteWord(chinese) : chinese
    return own === chinese ? translate(chinese) : own
  }

/** Like `tr`, but in the words of this room, which stand in `i18n/english/remoteWords.ts`. */
export const remoteTr = wordedBy(tr)

/** The same for components: a change of language gives a new function and with it a redraw. */
export const useRemoteTr = (): Translate => wordedBy(useTr())
