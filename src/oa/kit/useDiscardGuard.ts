import { useTr } from '#i18n/locale.ts'
import { askBefore, useBackQuestion, useBusyQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'

/**
 * Asks before what was typed is dropped, be it by Back or by an action that goes through `guard`. While something is
 * being sent nothing is dropped at all: whoever is led elsewhere by then, such as by a notification, goes after that,
 * or once they have read why it failed. `dropped` hears of what was agreed to.
 */
export function useDiscardGuard(
  dirty: boolean,
  isBusy: boolean,
  hasFailed: () => boolean,
  dropped?: () => void,
) {
  const tr = useTr()
  const confirm = useConfirm()
  const ask = async () => {
    const question = tr('放弃未保存的审批内容？')
    if (!(await confirm({ message: question, confirmText: tr('放弃'), danger: true }))) return false
    dropped?.()
    return true
  }
  const mayDrop = () => !isBusy && (!dirty || ask())
  useBackQuestion(dirty || isBusy, mayDrop)
  useBusyQuestion(dirty || isBusy, mayDrop, hasFailed)
  return (drop: () => void) => askBefore([mayDrop], (isFree) => isFree && drop())
}
