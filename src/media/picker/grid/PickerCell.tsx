import { useLayoutEffect, useRef } from 'react'
import type { Locale } from '#i18n/locale.ts'
import type { LibraryItem } from '#platform/plugins/mediaLibrary.ts'
import type { Translate } from '#shared/text/translate.ts'
import { releasePicture } from '#ui/releasePicture.ts'
import { useStore } from '#ui/useStore.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { failureBadge } from '../options/texts.ts'
import { usePicker } from '../screen/PickerContext.ts'
import { CellMarks, hasMarks } from './CellMarks.tsx'
import { itemLabel } from './itemLabel.ts'
import styles from './PickerCell.module.css'

interface Props {
  session: MediaLibrarySession
  index: number
  row: number
  /** Of the thumbnail. */
  px: number
  /** The language comes with the row: hundreds of cells would each listen for another one. */
  tr: Translate
  locale: Locale
}

/** One place of the grid, whose item may still be on its way. */
export function PickerCell(props: Props) {
  const { session, index, row, tr } = props
  const picker = usePicker()
  const item = useStore(session, () => session.itemAt(index))
  // One that takes the place of another doesn't get the tap that was meant for that.
  if (item) return <ItemCell key={item.id} item={item} {...props} />
  return <EmptyCell row={row} label={tr('加载中…')} onClick={() => picker.hurry()} />
}

function EmptyCell({ row, label, onClick }: { row: number; label: string; onClick: () => void }) {
  const { thumbs } = usePicker()
  useLayoutEffect(() => thumbs.add({ row, show: () => {} }), [thumbs, row])
  return <button type="button" className={styles.cell} aria-label={label} onClick={onClick} />
}

function ItemCell({ session, item, index, row, px, tr, locale }: Props & { item: LibraryItem }) {
  const picker = usePicker()
  const { cells, options } = picker
  const state = useStore(cells, () => cells.of(item))
  const { place, barred, prep, retries } = state
  const url = picker.urlOf(item, 't', px, session)
  const broken = state.broken || !url
  const label = itemLabel(item, tr, locale)
  const trouble = prep?.fail ? failureBadge(prep.fail).title : broken ? tr('读不出') : undefined

  return (
    <div className={styles.cell} data-picked={place || undefined} data-barred={barred || undefined}>
      <button
        type="button"
        className={styles.body}
        data-once
        aria-label={label}
        aria-description={trouble}
        onClick={() => picker.open(item, index)}
      >
        {!broken && (
          <Thumbnail
            id={item.id}
            row={row}
            url={retries ? `${url}${url.includes('?') ? '&' : '?'}r=${retries}` : url}
          />
        )}
        {(broken || prep || hasMarks(item)) && (
          <CellMarks item={item} prep={prep} broken={broken} picked={place > 0} />
        )}
      </button>
      {!options.single && !prep?.fail && (
        <button
          type="button"
          className={styles.check}
          data-once
          aria-label={place ? tr('取消选择') : tr('选择')}
          aria-description={label}
          onClick={() => picker.toggle(item)}
        >
          <span className={styles.number}>{place || ''}</span>
        </button>
      )}
    </div>
  )
}

/**
 * Is fetched when `Thumbnails` gives it its turn. The picture joins the page when it can be drawn at once: one that
 * still arrives or has to be decoded would hold up the whole grid.
 */
function Thumbnail({ id, row, url }: { id: string; row: number; url: string }) {
  const { thumbs } = usePicker()
  const frame = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const picture = Object.assign(new Image(), { alt: '', draggable: false })
    let wanted = true
    const show = async () => {
      picture.src = url
      const isWhole = await picture.decode().then(
        () => true,
        () => false,
      )
      if (!wanted) return
      if (isWhole) frame.current!.append(picture)
      thumbs.finish(id, isWhole)
    }
    const leave = thumbs.add({ row, id, show: () => void show() })
    return () => {
      wanted = false
      leave()
      releasePicture(picture)
      picture.remove()
    }
  }, [thumbs, id, row, url])
  return <span ref={frame} className={styles.picture} />
}
