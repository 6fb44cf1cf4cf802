import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { fetchPetAtlas, petAtlasKey } from '../images/atlas.ts'
import { scaledPetImage } from '../images/scaledPetImage.ts'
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
  const relay = useController(ctl, () => ctl.httpAuth()?.base)
  const [image, setImage] = useState<{ url?: string; failed?: true }>({})
  useEffect(() => {
    if (!isNear) return
    const wanted = new AbortController()
    const { signal } = wanted
    const load = () => fetchPetAtlas(scope, pet, ctl.httpAuth(), signal)
    let url: string | undefined
    scaledPetImage(petAtlasKey(scope, pet), 'preview', load, signal).then(
      (blob) => {
        if (signal.aborted) return
        url = URL.createObjectURL(blob)
        setImage({ url })
      },
      () => signal.aborted || setImage({ failed: true }),
    )
    return () => {
      wanted.abort()
      if (url) URL.revokeObjectURL(url)
      setImage({})
    }
  }, [isNear, ctl, scope, pet, attempt, relay])
  const label = image.url ? pet.name : tr(image.failed ? '桌宠加载失败' : '正在加载桌宠…')
  return (
    <span ref={place} className={styles.picture}>
      {image.url ? (
        <img src={image.url} alt={label} />
      ) : (
        <span role="img" aria-label={label}>
          <Icon name={image.failed ? 'warn' : 'image'} size={24} full />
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
