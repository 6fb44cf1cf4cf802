import { useEffect, useState } from 'react'

/** The picture to show: a better one takes the place of the one that is there only once it can be drawn. */
export function useSteadySource(src: string | undefined) {
  const [shown, setShown] = useState(src)
  if (!shown && src) setShown(src)
  useEffect(() => {
    if (!src || src === shown) return
    let wanted = true
    const image = new Image()
    image.src = src
    const show = () => {
      if (wanted) setShown(src)
    }
    image.decode().then(show, show)
    return () => {
      wanted = false
    }
  }, [src, shown])
  return shown ?? src
}
