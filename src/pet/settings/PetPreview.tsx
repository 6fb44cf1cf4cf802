import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { fetchPetAtlas, petAtlasKey } from '../images/atlas.ts'
import { scaledPetImage } from '../images/scaledPetImage.ts'
import { usePetImage } from '../images/usePetImage.ts'
import type { PetResource } from '../preferences.ts'
import styles from './settings.module.css'

interface Props {
  ctl: MultiNodeController
  scope: string
  pet: PetResource
  /** Another number loads it again. */
  attempt: number
}

const nearPx = 80

/** The picture of a pet that the user made. */
export const PetPreview = (props: Props) => (
  <LoadedPreview key={`${props.scope} ${props.pet.id} ${props.pet.revision}`} {...props} />
)

function LoadedPreview({ ctl, scope, pet, attempt }: Props) {
  const tr = useTr()
  const place = useRef<HTMLSpanElement>(null)
  const isNear = useNear(place)
  const image = usePetImage(ctl, isNear ? String(attempt) : undefined, async (signal) => {
    const load = () => fetchPetAtlas(scope, pet, ctl.httpAuth(), signal)
    const url = URL.createObjectURL(await scaledPetImage(petAtlasKey(scope, pet), 'preview', load, signal))
    return { url, free: () => URL.revokeObjectURL(url) }
  })
  const label = image?.url ? pet.name : tr(image?.failed ? '桌宠加载失败' : '正在加载桌宠…')
  return (
    <span ref={place} className={styles.picture}>
      {image?.url ? (
        // biome-ignore lint/plugin: the app has made it smaller.
        <img src={image.url} alt={label} />
      ) : (
        <span role="img" aria-label={label}>
          <Icon name={image?.failed ? 'warn' : 'image'} size={24} full />
        </span>
      )}
    </span>
  )
}

/** True once the element has come near what is in sight. */
function useNear(place: { current: HTMLElement | null }) {
  const [isNear, setIsNear] = useState(() => !globalThis.IntersectionObserver)
  useEffect(() => {
    if (isNear || !place.current) return
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setIsNear(true),
      { rootMargin: `${nearPx}px` },
    )
    observer.observe(place.current)
    return () => observer.disconnect()
  }, [isNear, place])
  return isNear
}
