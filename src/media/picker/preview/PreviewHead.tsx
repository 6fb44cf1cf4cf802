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
  const { selection } = picker.picked
  const listed = useListedItem(target, target.index)
  const mark = useStore(selection, () => selection.cellSnapshot(listed?.item))
  const [place, barred] = mark.split('|').map(Number)
  return (
    <div className={`${bars.bar} ${styles.head}`}>
      <OverButton icon="chevronLeft" label={tr('返回')} onClick={() => picker.show(undefined)} />
      {count > 0 && (
        <span className={bars.position}>
          {target.index + 1} / {count}
        </span>
      )}
      {!picker.options.single && listed && (
        <button
          type="button"
          className={styles.check}
          data-once
          data-picked={place || undefined}
          data-barred={barred || undefined}
          aria-label={place ? tr('取消选择') : tr('选择')}
          onClick={() => picker.toggle(listed.item, listed.session)}
        >
          <span>{place || ''}</span>
        </button>
      )}
    </div>
  )
}
