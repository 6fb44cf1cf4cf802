const underShift = 0.3
const edgeBackDim = 0.1
const shadowOpacity = 0.16

const rounded = (value: number, digits: number) => Number(value.toFixed(digits))

/** How a page and what lies under it stand: 0 has the page in place, 1 has it off to the right. */
export function edgeSwipePose(progress: number, width: number) {
  const p = Number.isFinite(progress) ? Math.min(1, Math.max(0, progress)) : 0
  const w = Number.isFinite(width) && width > 0 ? width : 0
  const opacity = rounded(shadowOpacity * (1 - p), 3)
  return {
    top: {
      transform: `translateX(${rounded(p * w, 1)}px)`,
      boxShadow: `-6px 0 24px rgb(0 0 0 / ${opacity})`,
    },
    under: {
      transform: `translateX(${rounded((p - 1) * underShift * w, 1)}px)`,
      filter: `brightness(${rounded(1 - edgeBackDim * (1 - p), 3)})`,
    },
  }
}

/** How long a released page takes for the rest of its way, by the finger's speed in px per second. */
export function settleMs(distance: number, speed: number) {
  const ms = Math.round((Math.max(0, distance) / Math.max(Math.abs(speed), 900)) * 1000)
  return Math.min(320, Math.max(120, ms))
}
