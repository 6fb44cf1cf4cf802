import { clamp } from '#shared/clamp.ts'

/** A finger's way that turns pages rather than scrolls or drags. */
export const isHorizontalSwipe = (dx: number, dy: number) =>
  Math.abs(dx) > 10 && Math.abs(dx) > 1.2 * Math.abs(dy)

/** How far the pages follow a finger; where none is left they give way only a little. */
export const edgeDamping = (dx: number, hasPage: boolean) => (hasPage ? dx : 0.3 * dx)

export type PageStep = -1 | 0 | 1

/** Which page a released swipe asks for: 1 is the next, -1 the one before, 0 the same. Speeds are px per ms. */
export function swipePageDirection(
  dx: number,
  dy: number,
  vx: number,
  canNext: boolean,
  canPrev: boolean,
): PageStep {
  if (dx === 0 || Math.abs(dx) <= 1.2 * Math.abs(dy)) return 0
  if (dx < 0 ? !canNext : !canPrev) return 0
  const flicked = Math.abs(dx) >= 18 && Math.abs(vx) >= 0.45 && Math.sign(vx) === Math.sign(dx)
  if (Math.abs(dx) < 60 && !flicked) return 0
  return dx < 0 ? 1 : -1
}

/** How long released pages take for the rest of their way. */
export const swipeSettleMs = (distance: number, v: number) =>
  Math.round(clamp(Math.abs(distance) / Math.max(Math.abs(v), 0.9), 140, 320))

/** Two events of one moment say nothing new about the speed. */
export const swipeVelocity = (previous: number, d: number, dt: number) => (dt > 0 ? d / dt : previous)
