const least = 0.5
const most = 3
export const zoomStep = 0.25

export const clampZoom = (zoom: number) => Math.min(most, Math.max(least, zoom))
export const canShrink = (zoom: number) => zoom > least
export const canGrow = (zoom: number) => zoom < most

interface Point {
  clientX: number
  clientY: number
}

export const distance = (a: Point, b: Point) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
