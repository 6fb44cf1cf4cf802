import type { CSSProperties } from 'react'

export interface MediaSize {
  width: number
  height: number
}

const isKnown = (side: number | undefined): side is number => Number.isFinite(side) && side! > 0

const isUsable = (size: Partial<MediaSize> | undefined): size is MediaSize =>
  isKnown(size?.width) && isKnown(size?.height)

/** The room that a picture takes, never larger than it is; none for a size that nobody knows. */
export function fitMediaBox(
  size: Partial<MediaSize> | undefined,
  maxWidth: number,
  maxHeight: number,
): MediaSize | undefined {
  if (!isUsable(size) || maxWidth <= 0 || maxHeight <= 0) return undefined
  const scale = Math.min(1, maxWidth / size.width, maxHeight / size.height)
  return { width: Math.round(size.width * scale), height: Math.round(size.height * scale) }
}

const widest = 16 / 9

/**
 * A box for a video whose longer side measures `px`. It is never narrower than an upright screen or wider than a lying
 * one, which also stands for an unknown size.
 */
export function mediaBoxStyle(size: Partial<MediaSize> | undefined, px: number): CSSProperties {
  const ratio = isUsable(size) ? size.width / size.height : widest
  const aspectRatio = Math.min(widest, Math.max(1 / widest, ratio))
  return { aspectRatio, width: px * Math.min(1, aspectRatio) }
}
