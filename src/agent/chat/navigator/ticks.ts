const spacingPx = 6

/** The turns that get a tick of their own: all of them where there is room, else as many as fit, evenly chosen. */
export function thinNavigatorTicks(values: readonly number[], railHeight: number): readonly number[] {
  const room = Math.max(1, Math.floor(railHeight / spacingPx))
  if (values.length <= room) return values
  if (room === 1) return values.slice(-1)
  // The first and the last turn always have theirs.
  const step = (values.length - 1) / (room - 1)
  return Array.from({ length: room }, (_, tick) => values[Math.round(tick * step)]!)
}

/** The tick at this part of the rail's height; -1 without ticks. */
export const navigatorTickAt = (fraction: number, count: number) =>
  count <= 0 ? -1 : Math.min(count - 1, Math.max(0, Math.floor(fraction * count)))

/** The tick that stands for a place in the conversation; -1 where there is none. */
export function tickIndexAtOrBefore(ticks: readonly number[], value: number | undefined) {
  if (!ticks.length || value === undefined || !Number.isFinite(value)) return -1
  const next = ticks.findIndex((tick) => tick > value)
  return next < 0 ? ticks.length - 1 : Math.max(0, next - 1)
}
