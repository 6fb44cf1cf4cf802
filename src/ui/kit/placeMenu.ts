import type { WindowSize } from '../theme/safeArea.ts'

const margin = 8
const gap = 4

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Below the anchor and flush with its nearer side; above it where there is no room; always on screen. */
export function placeMenu(anchor: Box, menu: { width: number; height: number }, screen: WindowSize) {
  const { width, height, insets } = screen
  const leftmost = insets.left + margin
  const rightmost = width - insets.right - margin - menu.width
  const onRight = anchor.left + anchor.right > width
  const left = onRight ? anchor.right - menu.width : anchor.left

  const highest = insets.top + margin
  const lowest = height - insets.bottom - margin - menu.height
  const below = anchor.bottom + gap
  const above = anchor.top - gap - menu.height
  const top = below > lowest && above >= highest ? above : below
  return {
    left: Math.max(leftmost, Math.min(left, rightmost)),
    top: Math.max(highest, Math.min(top, lowest)),
  }
}
