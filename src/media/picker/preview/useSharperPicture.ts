import { useEffect, useState } from 'react'
import { releasePicture } from '#ui/releasePicture.ts'
import type { Size } from '../../viewer/gestures/zoom.ts'

interface Loaded {
  src: string
  /** Comes with the large picture. */
  size?: Size
  /** Not even the small one can be drawn. */
  broken?: boolean
}

/** The small picture until the large one can be drawn, and for good where that can't be had. */
export function useSharperPicture(small: string, large: string): Loaded {
  const [loaded, setLoaded] = useState<Loaded>()
  useEffect(() => {
    if (!large) return
    const image = new Image()
    let wanted = true
    const load = (src: string) => {
      image.src = src
      return image.decode()
    }
    const show = (next: Loaded) => {
      if (wanted) setLoaded((before) => (next.size || !before ? next : before))
    }
    load(large).then(
      () => show({ src: large, size: { width: image.naturalWidth, height: image.naturalHeight } }),
      () => (wanted ? load(small).catch(() => show({ src: small, broken: true })) : undefined),
    )
    return () => {
      wanted = false
      releasePicture(image)
    }
  }, [large])
  return loaded ?? { src: small }
}
