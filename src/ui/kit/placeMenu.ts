import type { WindowSize } from '../theme/safeArea.ts'

const margin = 12
const gap = 5

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** The part of the page in sight; a keyboard or a zoom makes it less than the window. */
export interface View extends WindowSize {
  left: number
  top: number
}

/** Below the anchor and flush with its right side; above it where there is no room; always in sight. */
export function placeMenu(anchor: Box, menu: { width: number; height: number }, view: View) {
  const { width, height, insets } = view
  const leftmost = view.left + insets.left + margin
  const rightmost = view.left + width - insets.right - margin - menu.width

  const highest = view.top + insets.top + margin
  const lowest = view.top + height - insets.bottom - margin - menu.height
  const below = anchor.bottom + gap
  const top = below > lowest ? anchor.top - gap - menu.height : below
  return {
    left: Math.max(leftmost, Math.min(anchor.right - menu.width, rightmost)),
    top: Math.max(highest, Math.min(top, lowest)),
  }
}
