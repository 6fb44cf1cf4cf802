/** The bubble's distances from the lower and the right edge of the window. */
export interface BubblePlace {
  bottom: number
  right: number
}

/** What of the window isn't under a keyboard or zoomed away. */
export interface SeenWindow {
  width: number
  height: number
  seenRight: number
  seenBottom: number
  safeRight: number
}

export type Bar = Pick<DOMRect, 'width' | 'height' | 'top' | 'bottom' | 'right'>

export const firstPlace: BubblePlace = { bottom: 24, right: 20 }

const aboveBarPx = 16
const bubbleWidthPx = 100
const bubbleRoomPx = 150

/** Above the keyboard and above whichever composer or tab bar stands at the foot of the bubble's column. */
export function placeBubble(window: SeenWindow, bars: readonly Bar[]): BubblePlace {
  const { width, height, seenRight, seenBottom, safeRight } = window
  const right = firstPlace.right + safeRight + Math.max(0, width - seenRight)
  const isBelow = (bar: Bar) =>
    bar.width > 0 &&
    bar.height > 0 &&
    bar.top >= 0 &&
    bar.top < seenBottom &&
    bar.bottom > seenBottom / 2 &&
    bar.right > width - right - bubbleWidthPx
  const lifts = bars.filter(isBelow).map(({ top }) => height - top + aboveBarPx)
  const bottom = Math.max(firstPlace.bottom, height - seenBottom + aboveBarPx, ...lifts)
  return { right, bottom: Math.min(bottom, Math.max(firstPlace.bottom, height - bubbleRoomPx)) }
}
