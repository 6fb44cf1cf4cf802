/*
 * Extends the selection from its starting message up to the one with the given seq, using the
 * thread's rows as they are at the tap. It stays disabled while a deletion runs, so the set being
 * deleted can't grow.
 */
import { useTr } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import styles from './SelectionBars.module.css'

/** Adds everything between the first chosen message and this one. */
export function SelectToHereButton({ seq }: { seq: number }) {
  const tr = useTr()
  const { messaging, selection, thread } = useVisit()
  const isBusy = useStore(selection, ({ deleted }) => deleted !== undefined)
  const select = () => {
    const count = selection.extendTo(seq, thread.snapshot().rows)
    // A result of 0 means that no range was chosen, so no notice appears.
    if (count)
      messaging.notice.showImNotice(`${tr('已连续选中')} ${counted(count, tr('条消息，可点圆圈微调'))}`)
  }
  return (
    <button type="button" className={styles.here} data-select-range="true" disabled={isBusy} onClick={select}>
      <Icon name="chevronDown" size={14} />
      {tr('选择到此')}
    </button>
  )
}
