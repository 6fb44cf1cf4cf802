import { clamp } from '#shared/clamp.ts'

/** How a card of a deck lies; what is missing is 0, the scale 1. */
export interface Pose {
  x?: number
  y?: number
  /** In degrees. */
  rot?: number
  scale?: number
}

export const stackTransform = ({ x = 0, y = 0, rot = 0, scale = 1 }: Pose) =>
  `translate(${x}px, ${y}px) rotate(${rot}deg) scale(${scale})`

export const wrapIndex = (i: number, n: number) => (n > 0 ? ((i % n) + n) % n : 0)

export const stackDragPose = (dx: number): Pose => ({ x: dx, rot: clamp(dx / 14, -16, 16) })
export const stackExitPose = (width: number): Pose => ({
  x: -Math.round(width * 0.48),
  rot: -10,
  scale: 0.96,
})
export const stackBackPose: Pose = { x: 0, y: 14, rot: 0, scale: 0.86 }

/** How a card below the top one comes up while that is dragged away. */
export function stackDepthPose(depth: number, progress: number): Required<Omit<Pose, 'x'>> {
  const r = Math.max(0, depth - clamp(progress, 0, 1))
  return { scale: 1 - 0.05 * r, y: 6 * r, rot: 2.2 * r }
}

/** Which card a released one gives way to: 1 is the next, -1 the one before, 0 means that it returns. */
export function stackSwipeStep(dx: number, velocity: number, n: number): -1 | 0 | 1 {
  const flicked = Math.abs(velocity) >= 0.3 && Math.abs(dx) >= 10 && Math.sign(velocity) === Math.sign(dx)
  if (n < 2 || (Math.abs(dx) < 36 && !flicked)) return 0
  return dx < 0 ? 1 : -1
}
