/*
 * Draws the button for the next page and watches it, so that the page also loads once the button
 * comes near the visible part of the drive.
 */
import { useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { DriveListing } from '../files/DriveListing.ts'
import styles from './LoadMore.module.css'

/**
 * Widens the watched area, so loading starts while the button is still 160 pixels out of sight.
 */
const marginPx = 160

/** Leads to the next page, which also comes by itself when the end is near. */
export function LoadMore({ list }: { list: DriveListing['files'] }) {
  const tr = useTr()
  const place = useRef<HTMLDivElement>(null)
  const { error, isLoading, isNextMissing, more, rows } = useStore(list)
  // One that failed isn't tried again and again.
  const isWatched = more && !isLoading && !error
  // `rows` is a dependency on purpose: a new observer reports at once where the button stands. If
  // a short page leaves it in sight, the next page still loads.
  useEffect(() => {
    const element = place.current
    if (!isWatched || !element) return
    const sight = new IntersectionObserver(
      (entries) => void (entries.some(({ isIntersecting }) => isIntersecting) && list.loadMore()),
      { root: element.closest('[data-drive]'), rootMargin: `${marginPx}px 0px` },
    )
    sight.observe(element)
    return () => sight.disconnect()
  }, [list, isWatched, rows])

  if (!more || isNextMissing) return null
  return (
    <div ref={place} className={styles.more}>
      <Button kind="text" disabled={isLoading} onClick={() => void list.loadMore()}>
        {tr(isLoading ? '加载中…' : '加载更多')}
      </Button>
    </div>
  )
}
