import { useTr } from '#i18n/locale.ts'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'

/** A file that is on its way to or from a computer stops with its screen: Back may do that, nothing else without a word. */
export function useTransferQuestion(isUnderWay: boolean) {
  const tr = useTr()
  const confirm = useConfirm()
  useLedAwayQuestion(isUnderWay, () =>
    confirm({ message: tr('文件还没有传完，退出会中断传输。确定退出？'), confirmText: tr('退出') }),
  )
}
