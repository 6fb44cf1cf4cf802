/**
 * Limits a number to a range; if min exceeds max, max wins.
 */
export const clamp = (v: number, min: number, max: number) => Math.min(max, Math.max(min, v))
