const slowest = 3
const faster = 13

/** By how many pixels a list scrolls in a frame while something is dragged near its upper or lower edge. */
export function edgeScrollStep(y: number, top: number, bottom: number, zone = 56): number {
  const step = (depth: number) => slowest + faster * Math.min(1, Math.max(0, depth / zone))
  if (y < top + zone) return -step(top + zone - y)
  return y > bottom - zone ? step(y - (bottom - zone)) : 0
}
