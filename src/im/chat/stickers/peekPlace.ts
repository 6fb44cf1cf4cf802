export const stickerPeekSize = 176

const edge = 8
const gap = 12

/** Where the large picture of a sticker stands: over it, and within the window. */
export function peekPlace({ x, top }: { x: number; top: number }, windowWidth: number) {
  const left = Math.max(edge, Math.min(windowWidth - stickerPeekSize - edge, x - stickerPeekSize / 2))
  return { left, top: Math.max(edge, top - stickerPeekSize - gap) }
}
