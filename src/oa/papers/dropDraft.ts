import { tr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { isDirty, type PaperDraft } from './keptPapers.ts'

/** Asks before something written is given up; false when the user would rather keep it. */
export async function dropDraft(kept: KeptDrafts<PaperDraft>, key: string, message: string) {
  const draft = kept.get(key)
  const question = { message, confirmText: tr('放弃'), danger: true }
  if (draft && isDirty(draft) && !(await confirmDialog(question))) return false
  kept.drop(key)
  return true
}
