/*
 * Lays out the stage as a stack of cards, those in progress first and the lately finished after
 * them. Without cards it shows a spinner while waiting and the empty stage otherwise. Subscribing
 * to the stage store here is also what keeps that store following its sources.
 */
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { navigationOf } from '../screen/Navigation.ts'
import type { Workbench } from '../Workbench.ts'
import { EmptyStage } from './EmptyStage.tsx'
import { LiveCard } from './LiveCard.tsx'
import { liveStageOf } from './LiveCards.ts'
import styles from './LiveStage.module.css'
import { useIsWaiting } from './useIsWaiting.ts'

/** What a group's colleagues and bots work on now. */
export function LiveStage({ workbench }: { workbench: Workbench }) {
  const { current, finished } = useStore(liveStageOf(workbench))
  const highlighted = useStore(navigationOf(workbench), (view) => view.highlighted)
  const isWaiting = useIsWaiting(workbench)
  // The store takes out of the finished list whatever is current, so a key isn't in both. A card
  // whose work ends keeps its key as it moves down, and with it its component state.
  const items = [...current, ...finished]
  if (items.length === 0) {
    return (
      <div className={styles.stage} data-empty>
        {isWaiting ? (
          <span className={styles.waiting}>
            <Spinner size={24} />
          </span>
        ) : (
          <EmptyStage workbench={workbench} />
        )}
      </div>
    )
  }
  return (
    <div className={styles.stage}>
      <div className={styles.stack}>
        {items.map((item) => (
          <LiveCard
            key={item.key}
            workbench={workbench}
            item={item}
            highlighted={item.cardId === highlighted}
          />
        ))}
      </div>
    </div>
  )
}
