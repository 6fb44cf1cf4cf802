import { useEffect, useState } from 'react'
import type { Size } from '../../viewer/gestures/zoom.ts'

/** The small picture until the large one can be drawn; with that comes the size of both. */
export function useSharperPicture(small: string, large: string): { src: string; size?: Size } {
  const [loaded, setLoaded] = useState<{ src: string; size: Size }>()
  useEffect(() => {
    if (!large) return
    const image = new Image()
    image.src = large
    let wanted = true
    const show = () => {
      const { naturalWidth: width, naturalHeight: height } = image
      if (wanted) setLoaded({ src: large, size: { width, height } })
    }
    image.decode().then(show, () => {})
    return () => {
      wanted = false
      image.removeAttribute('src')
    }
  }, [large])
  return loaded ?? { src: small }
}
