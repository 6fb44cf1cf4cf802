/*
 * Puts the app's two questions about loss to useConfirm; callers pass untranslated texts, as tr is
 * applied here.
 */
import { useTr } from '#i18n/locale.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'

/** Asks before something is lost. */
export function useQuestions() {
  const tr = useTr()
  const confirm = useConfirm()
  const asksToDelete = (message: string, confirmText = '删除') =>
    confirm({ message: tr(message), confirmText: tr(confirmText), danger: true })
  return { asksToDelete, asksToDiscard: () => asksToDelete('放弃这条动态?', '放弃') }
}
