import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { isSaved } from './edited.ts'
import { isDirty, type PaperDraft } from './keptPapers.ts'
import type { Written } from './sendOnce.ts'

/** Asks before something written is given up that isn't `stored`; false when the user would rather keep it. */
export function useDropDraft(kept: KeptDrafts<PaperDraft>) {
  const tr = useTr()
  const confirm = useConfirm()
  return async (key: string, message: string, stored?: Written) => {
    const draft = kept.get(key)
    const isLost = draft && isDirty(draft) && !(stored && isSaved(draft, stored))
    const question = { message, confirmText: tr('放弃'), danger: true }
    if (isLost && !(await confirm(question))) return false
    kept.drop(key)
    return true
  }
}
