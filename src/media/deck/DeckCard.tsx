/*
 * Draws one card of the pile as a button: the loaded picture, or a labelled icon while there is no
 * address for it. The slot decides whether keyboard and assistive technology can reach the card,
 * and a click goes to the parent through onOpen.
 */
import type { Ref } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import type { PictureLoader } from '../cards/PictureLoader.ts'
import { useLoadedPicture } from '../cards/useLoadedPicture.ts'
import styles from './ImageStack.module.css'

interface Props {
  picture: PictureLoader
  name: string
  attach: Ref<HTMLButtonElement>
  /** Where it lies in the deck. */
  slot: string
  seen: boolean
  onOpen: () => void
}

export function DeckCard({ picture, name, attach, slot, seen, onOpen }: Props) {
  const tr = useTr()
  const { url, broken } = useLoadedPicture(picture, seen)
  // A card that is still entering already counts as the top one, so it can take focus before its
  // slot turns to top.
  const isTop = slot === 'top' || slot === 'entering'
  return (
    <button
      ref={attach}
      type="button"
      className={styles.card}
      data-slot={slot}
      tabIndex={isTop ? 0 : -1}
      aria-hidden={!isTop}
      onClick={(event) => {
        event.stopPropagation()
        onOpen()
      }}
    >
      {url ? (
        <GivenPicture src={url} alt={name} onError={broken} />
      ) : (
        <span className={styles.loading} role="img" aria-label={tr('图片加载中')}>
          <Icon name="image" size={22} />
        </span>
      )}
    </button>
  )
}
