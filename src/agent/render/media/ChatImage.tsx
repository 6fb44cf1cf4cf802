/*
 * Shows one picture inline and opens it in the full-screen viewer at a tap. The loader decides
 * whether there is anything to show at all; after that the place goes from a waiting icon to the
 * picture or to a broken icon. The address that is already loaded is handed to the viewer, so it
 * has something to show at once.
 */
import { type ReactNode, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import styles from './ChatImage.module.css'
import { DeckImageViewer } from './DeckImageViewer.tsx'
import { type MessagePicture, pictureName, usePictureLoader } from './pictures.ts'

interface Props {
  img: MessagePicture
  /** Stands in for a picture that can't be had. */
  fallback?: ReactNode
}

/** One picture of a message; a tap shows it on the whole screen. */
export function ChatImage({ img, fallback }: Props) {
  const tr = useTr()
  const place = useRef<HTMLDivElement>(null)
  const loader = usePictureLoader()(img)
  const { url, failed, broken } = useLoadedPicture(loader, useSeenOnce(place))
  const viewing = useOver()
  // Comes after the hooks, which must run in every render. A failed picture without a fallback
  // goes on and shows the broken icon under its name.
  if (!loader || (failed && fallback)) return fallback
  return (
    <div ref={place} className={styles.place}>
      {url ? (
        <button
          type="button"
          className={styles.image}
          aria-label={tr('查看图片')}
          onClick={(event) => {
            // Keeps the tap from also setting off a click handler of the message around it.
            event.stopPropagation()
            viewing.open(true)
          }}
        >
          <GivenPicture src={url} alt={pictureName(img)} onError={broken} />
        </button>
      ) : (
        <span className={styles.waiting} role="img" aria-label={failed ? pictureName(img) : tr('图片加载中')}>
          <Icon name={failed ? 'imageBroken' : 'image'} size={22} />
        </span>
      )}
      <Opened over={viewing}>
        {(_, close) => <DeckImageViewer images={[img]} shown={url} onClose={close} />}
      </Opened>
    </div>
  )
}
