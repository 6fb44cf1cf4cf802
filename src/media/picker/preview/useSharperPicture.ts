import { useEffect, useState } from 'react'
import { releasePicture } from '#ui/releasePicture.ts'
import type { Size } from '../../viewer/gestures/zoom.ts'

interface Loaded {
  src: string
  /** Missing when the picture can't be drawn. */
  size?: Size
}

/** The small picture until the large one can be drawn; with that comes the size of both. */
export function useSharperPicture(small: string, large: string): Loaded & { broken?: boolean } {
  const [loaded, setLoaded] = useState<Loaded>()
  useEffect(() => {
    if (!large) return
    const image = new Image()
    image.src = large
    let wanted = true
    const show = (size?: Size) => {
      if (wanted) setLoaded((before) => (size ? { src: large, size } : (before ?? { src: small })))
    }
    image.decode().then(
      () => show({ width: image.naturalWidth, height: image.naturalHeight }),
      () => show(),
    )
    return () => {
      wanted = false
      releasePicture(image)
    }
  }, [large])
  return loaded ? { ...loaded, broken: !loaded.size } : { src: small }
}
