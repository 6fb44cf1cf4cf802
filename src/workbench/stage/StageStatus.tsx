/*
 * Sums up the stage in a single header element, which is a button back to the stage while a task
 * or result is open and a plain line of text otherwise. Both forms draw on the same count of
 * current cards.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { Pulse } from '../people/Pulse.tsx'
import { navigationOf } from '../screen/Navigation.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import { liveStageOf } from './LiveCards.ts'
import styles from './StageStatus.module.css'
import { useIsWaiting } from './useIsWaiting.ts'

/** Says in the header how much is under way; from an open task or result it leads back to the stage. */
export function StageStatus({ workbench }: { workbench: Workbench }) {
  const tr = useWorkbenchTr()
  const navigation = navigationOf(workbench)
  // Finished cards are left out. One whose work has just stopped still counts until the store has
  // learnt how it ended.
  const n = useStore(liveStageOf(workbench), ({ current }) => current.length)
  const isDetailOpen = useStore(navigation, ({ result, task }) => (result ?? task) !== undefined)
  // Matters just when the count is 0 and no detail is open, where it tells loading from standing
  // by.
  const isWaiting = useIsWaiting(workbench)
  if (isDetailOpen) {
    return (
      <button type="button" className={styles.back} onClick={navigation.backToLive}>
        <Icon name="chevronLeft" size={14} />
        {n > 0 ? fillPlaceholders(tr('返回实时执行区（{n} 项执行中）'), { n }) : tr('返回实时展示区')}
        {n > 0 && <Pulse />}
      </button>
    )
  }
  return (
    <p className={styles.status} data-live={n > 0 || undefined}>
      {n > 0 ? <Pulse /> : <Icon name="sparkles" size={14} full />}
      {n > 0
        ? fillPlaceholders(tr('{n} 项正在执行'), { n })
        : tr(isWaiting ? '加载中…' : '实时执行区 · 待命中')}
    </p>
  )
}
