/*
 * Draws the bar at the top of the picker, with a close button and either a plain title or what the
 * caller puts there. AlbumButton is what PickerBody puts there once it has a grid. Whether the
 * album list is open is kept in the browser, so the button's arrow and the list follow the same
 * flag.
 */
import type { ReactNode } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PaneHeader } from '#ui/kit/PaneHeader.tsx'
import { useStore } from '#ui/useStore.ts'
import { albumTitle, allItemsTitle } from '../grid/albums.ts'
import { usePicker } from './PickerContext.ts'
import styles from './PickerHeader.module.css'

interface Props {
  onClose: () => void
  /** Something hangs from the header, and both are one. */
  joined?: boolean
  /** In place of the plain title. */
  children?: ReactNode
}

export function PickerHeader({ onClose, joined = false, children }: Props) {
  const tr = useTr()
  // The title gives way to children other than null or undefined. PickerBody passes undefined
  // while it has no grid, so the title shows; `false` would leave the bar without one.
  return (
    <PaneHeader className={`${styles.header} ${joined ? styles.joined : ''}`}>
      <div className={styles.bar}>
        <IconButton icon="close" label={tr('关闭')} onClick={onClose} />
        {children ?? <h1 className={styles.title}>{tr('相册')}</h1>}
      </div>
    </PaneHeader>
  )
}

/** Names the shown album and opens the list of all. */
export function AlbumButton() {
  const tr = useTr()
  const locale = useLocale()
  const { browser, options, deps } = usePicker()
  const { albums, albumId, albumsOpen } = useStore(browser)
  // No album id, albums that haven't arrived yet and an id that isn't among them all end as
  // undefined, and the button then names all items.
  const album = albumId === undefined ? undefined : albums?.find(({ id }) => id === albumId)
  const words = { tr, locale, platform: deps.platform }
  return (
    <button
      type="button"
      className={styles.album}
      aria-expanded={albumsOpen}
      onClick={() => browser.showAlbums(!albumsOpen)}
    >
      <span>{album ? albumTitle(album, options.kinds, words) : allItemsTitle(options.kinds, words)}</span>
      <Icon name={albumsOpen ? 'chevronUp' : 'chevronDown'} size={14} />
    </button>
  )
}
