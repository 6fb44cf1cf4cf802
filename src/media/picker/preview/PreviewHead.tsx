/*
 * Draws the head of the preview with the way back, the position and the button that picks the
 * shown item or lets go of it. The item comes from the target and may be missing until its listing
 * has it. Its cell state is read from the store of cells, and both must be there before the button
 * appears.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import bars from '../../viewer/controls/controls.module.css'
import { OverButton } from '../../viewer/controls/OverButton.tsx'
import { usePicker } from '../screen/PickerContext.ts'
import type { PreviewTarget } from '../screen/preview.ts'
import styles from './PreviewBars.module.css'
import { useListedItem } from './useListedItem.ts'

/** Where the shown item stands, and whether it is picked. */
export function PreviewHead({ target, count }: { target: PreviewTarget; count: number }) {
  const tr = useTr()
  const picker = usePicker()
  const { cells } = picker
  const listed = useListedItem(target, target.index)
  // Falls away together with the item: without one the selector gives undefined and cells.of isn't
  // asked.
  const state = useStore(cells, () => listed && cells.of(listed.item))
  return (
    <div className={`${bars.bar} ${styles.head}`}>
      <OverButton icon="chevronLeft" label={tr('返回')} onClick={() => picker.show(undefined)} />
      {count > 0 && (
        <span className={bars.position}>
          {target.index + 1} / {count}
        </span>
      )}
      {!picker.options.single && listed && state && (
        <button
          type="button"
          className={styles.check}
          data-once
          data-picked={state.place || undefined}
          data-barred={state.barred || undefined}
          aria-label={state.place ? tr('取消选择') : tr('选择')}
          onClick={() => picker.toggle(listed.item, listed.session)}
        >
          <span>{state.place || ''}</span>
        </button>
      )}
    </div>
  )
}
