import { tr } from '#i18n/locale.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'

export const asksToDelete = (message: string, confirmText = '删除') =>
  confirmDialog({ message: tr(message), confirmText: tr(confirmText), danger: true })

export const asksToDiscard = () => asksToDelete('放弃这条动态?', '放弃')
