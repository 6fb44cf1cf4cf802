import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { countSuffix, selectionCap } from '../options/limits.ts'
import { usePicker } from './PickerContext.ts'

interface Props {
  /** Whether there is something to take though nothing is picked. */
  hasItem?: boolean
  onConfirm: () => void
}

/** Takes along what is picked. It tells how much that is, and how much is ready once that is waited for. */
export function ConfirmButton({ hasItem = false, onConfirm }: Props) {
  const tr = useTr()
  const picker = usePicker()
  const { picked, options } = picker
  const preparing = useStore(picker, (view) => view.preparing)
  const selection = useStore(picked.selection)
  const { order } = selection
  const ready = useStore(picked.states, () => order.filter(picked.isReady).length)
  const count = countSuffix(order.length, selectionCap(selection, options))
  return (
    <Button kind="primary" disabled={preparing || (!order.length && !hasItem)} onClick={onConfirm}>
      {preparing ? `${tr('准备中')} ${ready}/${order.length}` : tr(options.confirm) + count}
    </Button>
  )
}
