import { clamp } from '#shared/clamp.ts'
import type { SafeAreaInsets } from '#ui/theme/safeArea.ts'
import type { Rect, Rotation, Size } from './scene.ts'

/** A part of the scene that can't be seen or tapped. */
export type Area = Rect

const headerHeight = 60
const gap = 4
/** Beside an open keyboard the toolbar needs as much. */
const lowestStageAboveKeys = 104
const lowestForColumn = 252
const column = { width: 52, height: 183 }
const twoColumns = { width: 101, height: 93 }

const right = ({ left, width }: Rect) => left + width
const bottom = ({ top, height }: Rect) => top + height
const overlap = (a: Rect, b: Rect) =>
  a.left < right(b) && b.left < right(a) && a.top < bottom(b) && b.top < bottom(a)

/** The header of a view that fills the screen, beside or below what covers it. */
export function placeHeader(scene: Size, insets: SafeAreaInsets, occluded: readonly Area[]) {
  const band = {
    top: Math.max(8, insets.top),
    left: Math.max(12, insets.left),
    right: Math.max(12, insets.right),
  }
  for (const area of occluded) {
    const width = scene.width - band.left - band.right
    if (!overlap(area, { left: band.left, top: band.top, width, height: headerHeight })) continue
    if (area.width > scene.width / 2) band.top = Math.max(band.top, bottom(area) + gap)
    else if (area.left < scene.width / 2) band.left = Math.max(band.left, right(area) + gap)
    else band.right = Math.max(band.right, scene.width - area.left + gap)
  }
  return band
}

interface Room {
  scene: Size
  insets: SafeAreaInsets
  stage: Size
  occluded: readonly Area[]
  keyboardOpen: boolean
  landscape: boolean
  rotation: Rotation
}

/** The floating toolbar: in the middle of the free height, or as near as what covers the screen allows. */
export function placeToolbar({ scene, insets, stage, occluded, keyboardOpen, landscape, rotation }: Room) {
  const aboveKeys = keyboardOpen && !landscape && stage.height >= lowestStageAboveKeys
  const free = scene.height - insets.bottom
  const limit = aboveKeys ? Math.min(free, insets.top + stage.height) : free
  const compact = limit - insets.top < lowestForColumn
  const size = compact ? twoColumns : column
  const besideKeys = keyboardOpen && rotation === 90 ? scene.width - stage.width : 0
  let fromRight = Math.max(12, insets.right) + besideKeys

  const first = Math.max(gap, insets.top)
  const last = Math.max(first, limit - size.height - gap)
  let top = clamp((limit + insets.top - size.height) / 2, first, last)
  for (const area of occluded) {
    if (!overlap(area, { ...size, left: scene.width - fromRight - size.width, top })) continue
    const below = bottom(area) + gap
    if (area.width < scene.width / 2) fromRight = Math.max(fromRight, scene.width - area.left + gap)
    else top = below <= last ? below : Math.max(first, area.top - size.height - gap)
  }
  return { ...size, top, right: fromRight, bottom: Math.max(12, insets.bottom), compact, aboveKeys }
}
