import { useEffect, useState } from 'react'
import type { Size } from '../gestures/zoom.ts'
import {
  cachedLongImageSlices,
  type LongImageSlices,
  longImageSliceThreshold,
} from '../longImages/sliceLongImage.ts'

/** The bands of a picture that is too long to be drawn as one, once they are cut. */
export function useSlices(src: string, mediaType: string, natural: Size | undefined, wanted: boolean) {
  const [cut, setCut] = useState<{ src: string; slices: LongImageSlices }>()
  const { width, height } = natural ?? { width: 0, height: 0 }
  const isTooLong = wanted && height > longImageSliceThreshold
  useEffect(() => {
    if (!isTooLong) return
    let shown = true
    void cachedLongImageSlices(src, mediaType, width, height).then((slices) => {
      if (shown && slices) setCut({ src, slices })
    })
    return () => {
      shown = false
    }
  }, [src, mediaType, width, height, isTooLong])
  return cut?.src === src ? cut.slices : undefined
}
