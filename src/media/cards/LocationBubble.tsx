/*
 * Draws a place as a single button with a small map, a name and an address, and has the map
 * fetched once the card has been seen. While the map is awaited an empty span of the same class
 * stands for it; after a failure, or without a map, that is left out.
 */
import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import styles from './LocationBubble.module.css'
import type { PictureLoader } from './PictureLoader.ts'
import { useLoadedPicture } from './useLoadedPicture.ts'

interface Props {
  place: { lat: number; lng: number; name?: string; address?: string }
  /** A small map of it. */
  map?: PictureLoader
  onOpen: () => void
}

/** A place in a message. */
export function LocationBubble({ place, map, onOpen }: Props) {
  const tr = useTr()
  const card = useRef<HTMLButtonElement>(null)
  // The map may be undefined: the hook then fetches nothing and url stays undefined.
  const { url, failed, broken } = useLoadedPicture(map, useSeenOnce(card))
  // Gives "30.20000, 120.10000" for 30.2 and 120.1. It is told where the address is missing or
  // empty, since || passes over both.
  const coordinates = [place.lat, place.lng].map((degrees) => degrees.toFixed(5)).join(', ')
  return (
    <button
      ref={card}
      type="button"
      className={styles.place}
      aria-label={`${tr('查看位置')} · ${place.name || tr('位置')} · ${place.address || coordinates}`}
      onKeyDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation()
        onOpen()
      }}
    >
      {url ? (
        <GivenPicture className={styles.map} src={url} alt="" onError={broken} />
      ) : (
        map && !failed && <span className={styles.map} />
      )}
      <span className={styles.text}>
        <span className={styles.name}>
          <Icon name="pin" size={18} />
          {place.name || tr('位置')}
        </span>
        <span className={styles.address}>{place.address || coordinates}</span>
        <span className={styles.hint}>{tr('点击查看 · 导航')}</span>
      </span>
    </button>
  )
}
