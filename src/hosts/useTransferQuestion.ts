import { useTr } from '#i18n/locale.ts'
import { askBefore, useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'

/**
 * A file that is on its way to or from a computer stops with its screen: Back may do that, nothing else without a word.
 * The answer asks the same before the screen's own button leaves.
 */
export function useTransferQuestion(isUnderWay: boolean) {
  const tr = useTr()
  const confirm = useConfirm(isUnderWay)
  const mayStop = () =>
    !isUnderWay ||
    confirm({ message: tr('文件还没有传完，退出会中断传输。确定退出？'), confirmText: tr('退出') })
  useLedAwayQuestion(isUnderWay, mayStop)
  return (leave: () => void) => askBefore([mayStop], (isFree) => isFree && leave())
}
