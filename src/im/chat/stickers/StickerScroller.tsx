/*
 * Lays out stickers in a scrolling grid, under the recent ones, and asks for more as the end comes
 * near. The parent steers this through its props: without onMore nothing is fetched, and with
 * onDelete the same cells delete and the recent ones are hidden. After a failure the automatic
 * request gives way to a retry button, so a failing relay isn't asked again and again.
 */
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { StickerCell } from './StickerCell.tsx'
import type { StickerItem } from './stickerRecords.ts'
import styles from './stickers.module.css'
import { useStickerPeek } from './useStickerPeek.tsx'

interface Props {
  items: readonly StickerItem[]
  recent: readonly StickerItem[]
  /** Where its place is kept. */
  memoryKey: string
  /** Said when there are none. */
  none?: string
  onPick: (item: StickerItem) => void
  /** A tap deletes instead. */
  onDelete?: (item: StickerItem) => void
  /** Fetches more of them, if there are. */
  onMore?: () => void
  hasFailed?: boolean
}

/** The stickers of one tab, and above them those that were sent last. */
export function StickerScroller(props: Props) {
  const { items, recent, memoryKey, none, onPick, onDelete, onMore, hasFailed } = props
  const tr = useTr()
  const scroller = useRef<HTMLDivElement>(null)
  const { onScroll } = useScrollMemory(scroller, true, memoryKey)
  // One set of handlers on the scroller serves the cells of both lists.
  const { handlers, large } = useStickerPeek(scroller)
  // While deleting, a cell gets no file, so a long press has nothing to enlarge. The labels count
  // from 1 in each list.
  const cells = (list: readonly StickerItem[]) => (
    <div className={styles.grid}>
      {list.map((item, index) => (
        <StickerCell
          key={item.id}
          id={item.thumb ?? item.file}
          file={onDelete ? undefined : item.file}
          label={`${tr(onDelete ? '删除' : '表情')} ${index + 1}`}
          deletes={onDelete !== undefined}
          onPick={() => (onDelete ?? onPick)(item)}
        />
      ))}
    </div>
  )
  return (
    <div ref={scroller} className={styles.scroller} onScroll={onScroll} {...handlers}>
      {recent.length > 0 && !onDelete && (
        <>
          <h3 className={styles.section}>{tr('最近使用')}</h3>
          {cells(recent)}
          <h3 className={styles.section}>{tr('全部')}</h3>
        </>
      )}
      {items.length === 0 && none && <p className={styles.note}>{none}</p>}
      {cells(items)}
      {hasFailed ? (
        <p className={styles.note} role="alert">
          {tr('表情包拉取失败')} <Button onClick={onMore}>{tr('重试')}</Button>
        </p>
      ) : (
        onMore && <NearEnd key={items.length} scroller={scroller} onNear={onMore} />
      )}
      {large}
    </div>
  )
}

/** Tells once that the end of the list is near. */
function NearEnd({ scroller, onNear }: { scroller: RefObject<HTMLElement | null>; onNear: () => void }) {
  const mark = useRef<HTMLDivElement>(null)
  // Calls the newest onNear without making it a dependency. The parent passes a new function on
  // each render, which would otherwise rebuild the observer every time.
  const tell = useEffectEvent(onNear)
  useEffect(() => {
    // Several changes may arrive together, and the last one is the current state. An observer also
    // reports once when it starts, so a list too short to scroll still asks for more. Since the
    // caller keys this by the number of items, a longer list gets a new observer and can tell
    // again.
    const sight = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && tell(), {
      root: scroller.current,
      rootMargin: '0px 0px 96px',
    })
    sight.observe(mark.current!)
    return () => sight.disconnect()
  }, [scroller])
  return <div ref={mark} className={styles.end} />
}
