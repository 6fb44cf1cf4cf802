import { remoteWord, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

/** Like `useTr`, but in the words of this room, which stand in `i18n/english/remoteWords.ts`. */
export function useRemoteTr(): Translate {
  const tr = useTr()
  return (chinese) => {
    const own = remoteWord(chinese)
    return own === chinese ? tr(chinese) : own
  }
}
