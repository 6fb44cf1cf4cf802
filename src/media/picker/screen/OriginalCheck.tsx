/*
 * Draws the round checkbox for sending originals. It keeps no state of its own: the picker holds
 * the choice and is told of changes.
 */
import { useTr } from '#i18n/locale.ts'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { useStore } from '#ui/useStore.ts'
import { usePicker } from './PickerContext.ts'

/** Whether originals are sent. */
export function OriginalCheck() {
  const tr = useTr()
  const picker = usePicker()
  const original = useStore(picker, (view) => view.original)
  return (
    <Checkbox round checked={original} onChange={picker.chooseOriginal}>
      {tr('原图')}
    </Checkbox>
  )
}
