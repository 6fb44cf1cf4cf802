import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { isDirty, type PaperDraft } from './keptPapers.ts'

/** Asks before something written is given up; false when the user would rather keep it. */
export function useDropDraft(kept: KeptDrafts<PaperDraft>) {
  const tr = useTr()
  const confirm = useConfirm()
  return async (key: string, message: string) => {
    const draft = kept.get(key)
    const question = { message, confirmText: tr('放弃'), danger: true }
    if (draft && isDirty(draft) && !(await confirm(question))) return false
    kept.drop(key)
    return true
  }
}
