import { currentLocale, notebookWord, tr, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'

/**
 * Like `tr`, but in the words of the notebook, which stand in `i18n/english/notebook.ts`. A text that has several
 * English ones within the notebook comes with the one that is meant: `tr('目录', 'Outline')`.
 */
export type NotebookTranslate = (chinese: string, english?: string) => string

const wordedBy =
  (tr: Translate): NotebookTranslate =>
  (chinese, english) => {
    if (currentLocale() !== 'en') return chinese
    const own = english ?? notebookWord(chinese)
    return own === chinese ? tr(chinese) : own
  }

export const notebookTr = wordedBy(tr)

/** The notebook's `tr` for components: a change of language gives a new function and with it a redraw. */
export const useNotebookTr = (): NotebookTranslate => wordedBy(useTr())
