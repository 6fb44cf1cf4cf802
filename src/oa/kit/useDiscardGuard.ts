import { useTr } from '#i18n/locale.ts'
import { useLeaveQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'

/**
 * Asks before what was typed is dropped, be it by Back or by an action that goes through `guard`. While something is
 * being sent nothing is dropped at all. `dropped` hears of what was agreed to.
 */
export function useDiscardGuard(dirty: boolean, isBusy: boolean, dropped?: () => void) {
  const tr = useTr()
  const confirm = useConfirm()
  const mayDrop = async () => {
    if (isBusy) return false
    const question = tr('放弃未保存的审批内容？')
    if (dirty && !(await confirm({ message: question, confirmText: tr('放弃'), danger: true }))) return false
    if (dirty) dropped?.()
    return true
  }
  useLeaveQuestion(dirty || isBusy, mayDrop)
  return (drop: () => void) => {
    if (!dirty) return isBusy ? undefined : drop()
    void mayDrop().then((yes) => yes && drop())
  }
}
