/*
 * Works out where the pet's upper left corner may lie, and turns a corner in pixels into a
 * position and back. A position holds fractions of the free span, so it still fits when the window
 * changes its size.
 */
import type { SafeAreaInsets } from '#ui/theme/safeArea.ts'
import type { PetPosition } from '../preferences.ts'

export interface Point {
  x: number
  y: number
}

/** Where the upper left corner of the pet may be. */
export interface PetBounds {
  left: number
  top: number
  right: number
  bottom: number
}

export interface PetRoom {
  width: number
  height: number
  insets: SafeAreaInsets
  keyboard: number
  /** What of the window is in sight: a keyboard or a zoom may push it. */
  visualTop: number
  visualBottom: number
  /** The side whose inset doesn't count, as the navigation stands there. */
  rail?: 'left' | 'right'
  pet: { width: number; height: number }
}

const gap = 12
const leastLeft = 28
const topGap = 20

/**
 * With a width of 400, no side insets and a pet 56 wide, left is 28 and right is 400 - 56 - 12 =
 * 332. In a window too small for the pet, right and bottom fall back to left and top, so the span
 * is zero and not negative.
 */
export function petBounds({ width, height, insets, keyboard, rail, pet, ...visual }: PetRoom): PetBounds {
  const left = Math.max(leastLeft, (rail === 'left' ? 0 : insets.left) + gap)
  const top = Math.max(insets.top, visual.visualTop) + topGap
  const right = width - (rail === 'right' ? 0 : insets.right) - pet.width - gap
  const bottom = Math.min(height - keyboard, visual.visualBottom) - insets.bottom - pet.height - gap
  return { left, top, right: Math.max(left, right), bottom: Math.max(top, bottom) }
}

const firstPosition: PetPosition = { x: 1, y: 0.72 }

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))

export const clampPetPoint = ({ left, top, right, bottom }: PetBounds, { x, y }: Point): Point => ({
  x: between(x, left, right),
  y: between(y, top, bottom),
})

export const positionToPoint = (
  { left, top, right, bottom }: PetBounds,
  { x, y }: PetPosition = firstPosition,
): Point => ({ x: left + (right - left) * x, y: top + (bottom - top) * y })

/**
 * Clamps first, which keeps the fractions from 0 to 1. An axis without span would divide by zero
 * and takes the first position's fraction instead.
 */
export function pointToPosition(bounds: PetBounds, point: Point): PetPosition {
  const { left, top, right, bottom } = bounds
  const { x, y } = clampPetPoint(bounds, point)
  return {
    x: right > left ? (x - left) / (right - left) : firstPosition.x,
    y: bottom > top ? (y - top) / (bottom - top) : firstPosition.y,
  }
}
