import { tr } from '#i18n/locale.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'

/** The question closes with the screen on which it was asked. */
export const asksToDelete = (message: string, until: AbortSignal, confirmText = '删除') =>
  confirmDialog({ message: tr(message), confirmText: tr(confirmText), danger: true, until })

export const asksToDiscard = (until: AbortSignal) => asksToDelete('放弃这条动态?', until, '放弃')
