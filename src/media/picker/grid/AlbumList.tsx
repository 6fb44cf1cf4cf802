/*
 * Shows the albums of the library as a list box over a mask, and lets the user switch between
 * them. The list takes the albums and the current one from the browser's store, and narrows them
 * by the kinds the picker accepts and by limited access. A tap on a row hands its album back to
 * the browser, and one on the mask tells the browser to hide the list.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import type { LibraryAlbum } from '#platform/plugins/mediaLibrary.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { usePicker } from '../screen/PickerContext.ts'
import styles from './AlbumList.module.css'
import { albumTitle, localizeAlbumSubtitle, visibleAlbums } from './albums.ts'

const coverSize = 192
/**
 * Four empty rows are drawn while the store has no albums yet; `aria-busy` is set for the same
 * time.
 */
const placeholders = [0, 1, 2, 3]

/** Hangs from the header of the picker. */
export function AlbumList({ limited }: { limited: boolean }) {
  const tr = useTr()
  const { browser, options } = usePicker()
  // An undefined `albumId` means that no album was chosen, so the row of kind `all` is marked as
  // current.
  const { albums, albumId } = useStore(browser)
  return (
    <>
      {/* biome-ignore lint/a11y: the header's button closes the list for everybody */}
      <div className={styles.mask} onClick={() => browser.showAlbums(false)} />
      <div className={styles.albums} role="listbox" aria-label={tr('切换相册')} aria-busy={!albums}>
        {albums
          ? visibleAlbums(albums, options.kinds, limited).map((album) => (
              <AlbumRow
                key={album.id}
                album={album}
                current={albumId === undefined ? album.kind === 'all' : album.id === albumId}
              />
            ))
          : placeholders.map((at) => (
              <div key={at} className={styles.album}>
                <i className={styles.cover} />
              </div>
            ))}
      </div>
    </>
  )
}

function AlbumRow({ album, current }: { album: LibraryAlbum; current: boolean }) {
  const tr = useTr()
  const locale = useLocale()
  const picker = usePicker()
  const { platform } = picker.deps
  const { coverId, count, sub } = album
  // Without a `coverId`, or when no URL comes back, this is falsy and the row draws an empty box
  // in place of the picture, which keeps the cover's class.
  const cover = coverId && picker.urlOf({ id: coverId }, 't', coverSize)
  return (
    <button
      type="button"
      role="option"
      aria-selected={current}
      className={styles.album}
      onClick={() => picker.browser.pickAlbum(album)}
    >
      {cover ? (
        // biome-ignore lint/plugin: the phone's library makes it small.
        <img className={styles.cover} src={cover} alt="" draggable={false} />
      ) : (
        <i className={styles.cover} />
      )}
      <span className={styles.words}>
        <span className={styles.name}>
          <span>{albumTitle(album, picker.options.kinds, { tr, locale, platform })}</span>
          <span className={styles.count}>({count.toLocaleString('en')})</span>
        </span>
        {sub && <small>{localizeAlbumSubtitle(sub, tr)}</small>}
      </span>
      {current && <Icon name="check" size={14} full />}
    </button>
  )
}
