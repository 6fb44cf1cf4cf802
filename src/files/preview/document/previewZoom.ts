export const previewZoomMin = 0.5
export const previewZoomMax = 4
/** One press of a button. */
export const previewZoomStep = 1.25

export const clampPreviewZoom = (zoom: number) => Math.min(previewZoomMax, Math.max(previewZoomMin, zoom))

interface Place {
  /** How far the viewport is scrolled. */
  scroll: number
  /** The point that stays where it is, counted from the viewport's edge. */
  focus: number
  /** Where the content begins in the scroll area: a narrow one stands in the middle. */
  start: number
}

/** Where to scroll to after a change of zoom, so that what is under the fingers stays there. */
export const scrollAfterZoom = ({ scroll, focus, start }: Place, ratio: number, newStart: number) =>
  newStart + (scroll + focus - start) * ratio - focus
