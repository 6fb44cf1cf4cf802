/*
 * A button the size of a grid cell that opens the management of library access through the picker.
 * Its result isn't awaited here; only the label depends on the platform.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { usePicker } from '../screen/PickerContext.ts'
import styles from './PickerCell.module.css'

/** Behind the last item that the app may see. */
export function AddMoreTile() {
  const tr = useTr()
  const picker = usePicker()
  return (
    <button
      type="button"
      className={`${styles.cell} ${styles.more}`}
      onClick={() => void picker.manageAccess()}
    >
      <Icon name="plus" size={18} full />
      {picker.deps.platform === 'ios' ? tr('选择更多') : tr('管理')}
    </button>
  )
}
