import { useLayoutEffect, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import { useStore } from '#ui/useStore.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { usePicker } from '../screen/PickerContext.ts'
import { CellMarks } from './CellMarks.tsx'
import { itemLabel } from './itemLabel.ts'
import styles from './PickerCell.module.css'

interface Props {
  session: MediaLibrarySession
  index: number
  row: number
  /** Of the thumbnail. */
  px: number
}

/** One place of the grid, whose item may still be on its way. */
export function PickerCell({ session, index, ...place }: Props) {
  const tr = useTr()
  const picker = usePicker()
  const item = useStore(session, () => session.itemAt(index))
  const { thumbs } = picker
  useLayoutEffect(
    () => (item ? undefined : thumbs.add({ row: place.row, show: () => {} })),
    [item, place.row],
  )
  if (item) return <ItemCell item={item} index={index} session={session} {...place} />
  return (
    <button type="button" className={styles.cell} aria-label={tr('加载中…')} onClick={() => picker.hurry()} />
  )
}

function ItemCell({ session, item, index, row, px }: Props & { item: LibraryItem }) {
  const tr = useTr()
  const locale = useLocale()
  const picker = usePicker()
  const { picked, thumbs, options } = picker
  const { id } = item
  const mark = useStore(picked.selection, () => picked.selection.cellSnapshot(item))
  const prep = useStore(picked.states, () => picked.states.get(id))
  const retries = useStore(thumbs, () => (thumbs.isBroken(id) ? -1 : thumbs.retriesOf(id)))
  const [place, barred] = mark.split('|').map(Number)
  const url = picker.urlOf(item, 't', px, session)
  const broken = !url || retries < 0

  return (
    <div className={styles.cell} data-picked={place || undefined} data-barred={barred || undefined}>
      <button
        type="button"
        className={styles.body}
        data-once
        aria-label={itemLabel(item, tr, locale)}
        onClick={() => picker.open(item, index)}
      >
        {!broken && (
          <Thumbnail
            id={id}
            row={row}
            url={retries ? `${url}${url.includes('?') ? '&' : '?'}r=${retries}` : url}
          />
        )}
        <CellMarks item={item} prep={prep} broken={broken} picked={place! > 0} />
      </button>
      {!options.single && !prep?.fail && (
        <button
          type="button"
          className={styles.check}
          data-once
          aria-label={place ? tr('取消选择') : tr('选择')}
          onClick={() => picker.toggle(item)}
        >
          <span className={styles.number}>{place || ''}</span>
        </button>
      )}
    </div>
  )
}

/** Gets its address from `Thumbnails` when its turn has come, without being drawn anew. */
function Thumbnail({ id, row, url }: { id: string; row: number; url: string }) {
  const { thumbs } = usePicker()
  const image = useRef<HTMLImageElement>(null)
  useLayoutEffect(() => {
    const element = image.current!
    const show = () => {
      element.src = url
    }
    const leave = thumbs.add({ row, id, show })
    return () => {
      leave()
      element.removeAttribute('src')
    }
  }, [thumbs, id, row, url])
  return (
    <img
      ref={image}
      className={styles.picture}
      alt=""
      decoding="async"
      draggable={false}
      onLoad={() => thumbs.finish(id, true)}
      onError={() => thumbs.finish(id, false)}
    />
  )
}
