import { currentLocale, tr, useTr, workbenchWord } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

/**
 * Like `tr`, but in the words of the workbench, which stand in `i18n/english/workbenchWords.ts` where they differ from
 * the rest of the app. A text that has several English ones within the workbench comes with the one that is meant:
 * `tr('收起', 'Dismiss')`.
 */
export type WorkbenchTranslate = (chinese: string, english?: string) => string

const wordedBy =
  (tr: Translate): WorkbenchTranslate =>
  (chinese, english) => {
    if (currentLocale() !== 'en') return chinese
    const own = english ?? workbenchWord(chinese)
    return own === chinese ? tr(chinese) : own
  }

export const workbenchTr = wordedBy(tr)

/** The workbench's `tr` for components: a change of language gives a new function and with it a redraw. */
export const useWorkbenchTr = (): WorkbenchTranslate => wordedBy(useTr())
