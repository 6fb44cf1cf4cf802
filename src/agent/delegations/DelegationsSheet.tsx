/*
 * Lists a store's delegations in two groups, those under way and those that have ended, without
 * the ones tidied away. Rows pass from the store through notCleared and splitDelegations on each
 * render. While mounted it keeps the store polling faster. On leaving it marks the store's rows as
 * seen, so what counts as new is judged by the mark from before it opened.
 */
import { useEffect, useState } from 'react'
import { SteadyAction } from '#agent/tasks/EndAction.tsx'
import { WorkPart } from '#agent/tasks/WorkPart.tsx'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { DelegationRow } from './DelegationRow.tsx'
import type { DelegationStore } from './DelegationStore.ts'
import { type Delegation, splitDelegations } from './delegation.ts'
import styles from './delegations.module.css'
import { isUnseen, notCleared, seenDelegations } from './SeenDelegations.ts'

interface Props {
  store: DelegationStore
  close: Close
}

/** Everything that colleagues have in hand, and what they finished of late. */
export function DelegationsSheet({ store, close }: Props) {
  const tr = useTr()
  const { rows, isStale } = useStore(store)
  const seen = useStore(seenDelegations)
  // Held from the first render, because clearing raises seenAt and would otherwise take the fresh
  // mark off rows still on show.
  const [seenBefore] = useState(seen.seenAt)
  const { active, finished } = splitDelegations(notCleared(rows, seen))
  const now = useNow(1000, active.length > 0 && !isStale)
  useEffect(() => {
    const calmDown = store.hurry()
    return () => {
      calmDown()
      // Takes the snapshot at the moment of leaving; the rows of the render that set up this
      // effect may be older by then.
      seenDelegations.see(store.snapshot().rows)
    }
  }, [store])

  // The sequence on screen as one string: active b above finished a gives "b a", and a newcomer or
  // a swap changes it.
  const order = [...active, ...finished].map(({ id }) => id).join(' ')
  const listOf = (shown: readonly Delegation[]) => (
    <ul className={styles.rows}>
      {shown.map((row) => (
        <DelegationRow
          key={row.id}
          store={store}
          row={row}
          now={now}
          isFresh={isUnseen(row, seenBefore)}
          order={order}
        />
      ))}
    </ul>
  )
  return (
    <Sheet title={tr('委派')} close={close} tall>
      <div className={styles.sheet}>
        {isStale && <Notice tone="warning">{tr('暂时读不到最新状态，下面是上一次拉到的')}</Notice>}
        {active.length > 0 ? (
          <WorkPart title={`${tr('在办')} · ${active.length}`}>{listOf(active)}</WorkPart>
        ) : (
          <p className={styles.none}>{tr('现在没有派出去的活')}</p>
        )}
        {finished.length > 0 && (
          <WorkPart
            title={`${tr('已结束')} · ${finished.length}`}
            action={
              <SteadyAction order={order}>
                <Button kind="text" size="small" onClick={() => seenDelegations.clear(finished)}>
                  {tr('清理已结束的')}
                </Button>
              </SteadyAction>
            }
          >
            {listOf(finished)}
          </WorkPart>
        )}
      </div>
    </Sheet>
  )
}
