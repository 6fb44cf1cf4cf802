const most = 3
export const zoomStep = 0.25

interface Size {
  width: number
  height: number
}

/** At this size the whole picture is seen; a small one isn't enlarged. */
export const fittingZoom = (picture: Size, room: Size) =>
  Math.min(1, room.width / picture.width, room.height / picture.height)

/** How small and how large a picture can become that is seen as a whole at the given size. */
export function zoomRange(fitting: number) {
  const least = Math.min(0.5, fitting)
  return {
    clamp: (zoom: number) => Math.min(most, Math.max(least, zoom)),
    canShrink: (zoom: number) => zoom > least,
    canGrow: (zoom: number) => zoom < most,
  }
}

interface Point {
  clientX: number
  clientY: number
}

export const distance = (a: Point, b: Point) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)
