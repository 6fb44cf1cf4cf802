import { clamp } from '#shared/clamp.ts'

/** How far a picture has been dragged towards its closing: 0 to 1. */
export const dismissProgress = (dy: number, range = 320) => (dy > 0 ? Math.min(1, dy / range) : 0)

export const dismissScale = (p: number) => 1 - clamp(p, 0, 1) * 0.4
export const dismissBackdropAlpha = (p: number) => 1 - clamp(p, 0, 1) * 0.85

export const isDismissStart = (dx: number, dy: number) => dy > 12 && dy > 1.2 * Math.abs(dx)
export const shouldDismiss = (dy: number, vy: number) => dy > 110 || (dy > 40 && vy > 0.9)
