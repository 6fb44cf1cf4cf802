export const displays = [
  { id: 'built-in', name: 'Built-in Display', width: 1920, height: 1200, primary: true },
  { id: 'upright', name: '', width: 1080, height: 1920 },
] as const

export type Display = (typeof displays)[number]

/** How many points the longer side of the video has at most. */
const longestSide = { auto: 1280, standard: 960, high: 1600, original: Number.POSITIVE_INFINITY }

export type Quality = keyof typeof longestSide
export const qualities = Object.keys(longestSide) as Quality[]
export const frameRates = [30, 60, 90, 120] as const
export type FrameRate = (typeof frameRates)[number]

/** What the video of a display measures; both sides are even, as videos need them. */
export function captureOf({ width, height }: Display, quality: Quality) {
  const part = Math.min(1, longestSide[quality] / Math.max(width, height))
  const even = (side: number) => Math.round((side * part) / 2) * 2
  return { width: even(width), height: even(height) }
}
