import type { Sample } from './FloorGesture.ts'

/** Settled by use: how far, how fast and for how long. Lengths in px, times in ms, speeds in px per ms. */
export const sheetGesture = {
  openMs: 260,
  closeMs: 240,
  /** How far a finger moves on the floor before it drags it. */
  slop: 9,
  /** The part of its height by which the floor is pushed up to close. */
  dismissRatio: 0.25,
  /** A quick push closes it, too, if it is this long. */
  flickPx: 18,
  flickSpeed: -0.5,
  velocityWindowMs: 90,
  minVelocitySpanMs: 8,
  /** So far a page is pulled down to open the floor when it is let go. */
  entryPx: 220,
  /** What is ready stays so while the finger trembles. */
  hysteresisPx: 20,
} as const

/** Whether a page that was pulled down so far opens the floor when it is let go. */
export const isPullPastMiniAppEntry = (distance: number, armed: boolean) =>
  distance >= sheetGesture.entryPx - (armed ? sheetGesture.hysteresisPx : 0)

/** How many of the four cells tell how far a pull has come; the last one tells that it is ready. */
export const filledCells = (distance: number, armed: boolean) =>
  armed ? 4 : Math.min(3, Math.max(0, Math.floor((distance * 4) / sheetGesture.entryPx)))

/** How fast the finger moves down. */
export function pullVelocity(samples: readonly Pick<Sample, 'y' | 'at'>[]) {
  const [first, last] = [samples[0], samples.at(-1)]
  if (!first || !last || last.at - first.at < sheetGesture.minVelocitySpanMs) return 0
  return (last.y - first.y) / (last.at - first.at)
}

/** Whether an open floor of this height, pushed to this offset (0 or less), closes. */
export const isFloorDismissal = (offset: number, height: number, velocity: number) =>
  (-offset >= sheetGesture.flickPx && velocity <= sheetGesture.flickSpeed) ||
  (height > 0 && -offset >= height * sheetGesture.dismissRatio)

/** How far the page has faded when the floor covers this part of it. */
export const pageFading = (covered: number) => covered * covered * (3 - 2 * covered)

/** How far a settling floor has come after this part of its time. */
export const settled = (time: number) => 1 - (1 - time) ** 3

/** How a floor settles, as a curve for styles. */
export const settlingCurve = 'cubic-bezier(0.3333, 1, 0.6667, 1)'
