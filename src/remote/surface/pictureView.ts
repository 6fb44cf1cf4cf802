import { clamp } from '#shared/clamp.ts'
import type { FingerPair } from '../FingerPair.ts'

/** How the picture lies in its window. */
export interface PictureView {
  zoom: number
  scrollLeft: number
  scrollTop: number
  /** The window's. */
  width: number
  imageWidth: number
  /** Where the picture begins within what scrolls. */
  imageLeft: number
}

const mostZoom = 4

/** How the picture lies after two fingers pinched it: what was between them stays there. */
export function pinchedPicture(view: PictureView, { start, centre, growth }: FingerPair) {
  const zoom = clamp(view.zoom * growth, 1, mostZoom)
  const scale = zoom / view.zoom
  const margin = Math.max(0, (view.width - view.imageWidth * scale) / 2)
  return {
    zoom,
    scrollLeft: (view.scrollLeft + start.x - view.imageLeft) * scale + margin - centre.x,
    scrollTop: (view.scrollTop + start.y) * scale - centre.y,
  }
}
