/*
 * Joins a `PullToRefresh` to a scrolling list: touches feed it the finger's height and whether the
 * list is at its top, and letting go hands it `refresh`. The indicator reads the same store and
 * grows with the pulled distance.
 */
import { type TouchEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Spinner } from '../kit/Spinner.tsx'
import { useStore } from '../useStore.ts'
import { PullToRefresh } from './PullToRefresh.ts'
import { pullRefreshThreshold } from './pullDistance.ts'
import styles from './usePullToRefresh.module.css'

const wordsFromPx = 6

/**
 * Lets a list be pulled down to be read anew. The list that scrolls gets `containerRef` and `handlers`; `indicator`
 * stands at its beginning.
 */
export function usePullToRefresh(refresh: () => Promise<unknown>) {
  const containerRef = useRef<HTMLDivElement>(null)
  const [pull] = useState(() => new PullToRefresh())
  const refreshing = useStore(pull, (view) => view.refreshing)
  // Without an element the 1 stands in, so the list counts as not at its top and no pull begins.
  // Below 0 is where iOS puts a list that bounces past its beginning.
  const isAtTop = () => (containerRef.current?.scrollTop ?? 1) <= 0
  const end = () => void pull.end(refresh)
  const handlers = {
    onTouchStart: ({ touches }: TouchEvent) => pull.start(touches[0]!.clientY, isAtTop()),
    onTouchMove: ({ touches }: TouchEvent) => pull.move(touches[0]!.clientY, isAtTop()),
    onTouchEnd: end,
    onTouchCancel: end,
  }
  return { containerRef, handlers, indicator: <PullIndicator pull={pull} />, refreshing }
}

function PullIndicator({ pull }: { pull: PullToRefresh }) {
  const tr = useTr()
  const { distance, isHeld, refreshing } = useStore(pull)
  // Refreshing goes before the distance, whatever that is by then.
  const words = refreshing ? '刷新中…' : distance >= pullRefreshThreshold ? '释放刷新' : '下拉刷新'
  return (
    <div
      role="status"
      className={styles.indicator}
      data-held={isHeld || undefined}
      style={{ height: distance }}
    >
      {refreshing && <Spinner />}
      {distance > wordsFromPx && tr(words)}
    </div>
  )
}
