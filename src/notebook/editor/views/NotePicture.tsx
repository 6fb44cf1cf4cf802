/*
 * Draws a picture of a note and, while it is selected, a button to remove it. A source that parses
 * as an attachment is loaded by its id and opens in a viewer when pressed; any other goes to
 * ReplyPicture. One counter drives repeated loads, raised both by the retries and by changes of
 * the network.
 */
import { useEffect, useReducer, useState } from 'react'
import { ReplyPicture } from '#markdown/ReplyPicture.tsx'
import { ImageViewerPortal } from '#media/viewer/ImageViewer.tsx'
import { network } from '#platform/network.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useNotebookTr } from '../../notebookTr.ts'
import { parseAttachmentRef } from '../../notes/links.ts'
import styles from './NotePicture.module.css'
import type { ShownPicture } from './PictureView.ts'

interface Props {
  picture: ShownPicture
  load: (id: string) => Promise<string>
}

/** A picture in the text of a note. One from elsewhere shows itself only when it is asked for. */
export function NotePicture({ picture, load }: Props) {
  const tr = useNotebookTr()
  const { src, alt, isSelected, select, remove } = picture
  const id = parseAttachmentRef(src)
  return (
    <figure className={styles.picture} data-selected={isSelected || undefined}>
      {id ? (
        <StoredPicture id={id} alt={alt} load={load} onOpen={select} />
      ) : (
        <ReplyPicture url={src} alt={alt} />
      )}
      {isSelected && (
        <button
          type="button"
          className={styles.remove}
          title={tr('删除图片')}
          aria-label={tr('删除图片')}
          onClick={remove}
        >
          <Icon name="trash" size={18} full />
        </button>
      )}
    </figure>
  )
}

interface StoredPictureProps {
  id: string
  alt: string
  load: Props['load']
  onOpen: () => void
}

function StoredPicture({ id, alt, load, onOpen }: StoredPictureProps) {
  const tr = useNotebookTr()
  /** Blank when it couldn't be had, null when it can't be drawn. */
  const [address, setAddress] = useState<string | null>()
  const [attempt, tryAgain] = useReducer((last: number) => last + 1, 0)
  const [isOpen, setIsOpen] = useState(false)
  // Retries are asked for only while the address is blank, that is, after a failed load with
  // nothing to show. Null, set when the image element reports an error, doesn't ask for them.
  useRetries(address === '', tryAgain)
  useEffect(() => network.onChange(tryAgain), [])
  useEffect(() => {
    let isWanted = true
    // A failed reload keeps an address that is already known, so the picture stays on the screen.
    // With undefined or null before it, the state turns blank and the retries begin.
    load(id).then(
      (found) => isWanted && setAddress(found),
      () => isWanted && setAddress((known) => known || ''),
    )
    // Drops the answer of a load that a newer id or attempt has replaced; a slow earlier one could
    // otherwise overwrite the later result.
    return () => {
      isWanted = false
    }
  }, [id, load, attempt])

  // Only undefined, before the first answer, reads as loading; blank and null show the same
  // message.
  if (!address) {
    return <p className={styles.state}>{tr(address === undefined ? '正在加载图片…' : '图片暂无法加载')}</p>
  }
  return (
    <>
      <button
        type="button"
        className={styles.open}
        aria-label={alt || tr('图片预览')}
        onClick={() => {
          onOpen()
          setIsOpen(true)
        }}
      >
        <GivenPicture src={address} alt={alt} loading="lazy" onError={() => setAddress(null)} />
      </button>
      {isOpen && <ImageViewerPortal src={address} mediaType="" onClose={() => setIsOpen(false)} />}
    </>
  )
}
