/** How wide a text is in a font, in px. */
export type MeasureText = (text: string, font: string) => number

export const sketchLineHeight = 1.25

export const sketchFont = (size: number) =>
  `600 ${size}px -apple-system, "PingFang SC", "Microsoft YaHei", sans-serif`

const firstWide = 0x2e80

/** Good enough where nothing can be drawn: Chinese characters are as wide as they are high. */
export function estimateSketchTextWidth(text: string, font: string) {
  const size = Number(/([\d.]{1,9})px/.exec(font)?.[1] ?? 30)
  return [...text].reduce(
    (sum, character) => sum + size * (character.codePointAt(0)! >= firstWide ? 1 : 0.55),
    0,
  )
}

const smallest = 8
const largest = 400
const sliderLength = 1000

export const clampSketchFontSize = (size: number) =>
  Number.isFinite(size) ? Math.min(largest, Math.max(smallest, Math.round(size))) : smallest

/** Equal ways on the slider multiply the size by equal factors. */
export const sketchSizeToSlider = (size: number) =>
  Math.round((sliderLength * Math.log(clampSketchFontSize(size) / smallest)) / Math.log(largest / smallest))

export function sketchSliderToSize(position: number) {
  const share = Math.min(1, Math.max(0, position / sliderLength))
  return clampSketchFontSize(smallest * (largest / smallest) ** share)
}

export const formatPx = (value: number) =>
  `${value >= 10 || Number.isInteger(value) ? Math.round(value) : value.toFixed(1)} px`
