import type { ViewerMotion } from './ViewerMotion.ts'

const keyStep = 120
const zoomStep = 1.5

/** What the keyboard does with a picture; tells whether the key was meant for it. */
export function pressViewerKey(key: string, { strip, gestures: { zoom } }: ViewerMotion) {
  const arrows: Record<string, [x: number, y: number]> = {
    ArrowLeft: [1, 0],
    ArrowRight: [-1, 0],
    ArrowUp: [0, 1],
    ArrowDown: [0, -1],
  }
  const arrow = arrows[key]
  if (arrow) {
    const [x, y] = arrow
    if (x && !zoom?.isZoomed) strip.turnTo(x > 0 ? -1 : 1)
    else zoom?.nudge(x * keyStep, y * keyStep)
  } else if (key === '+' || key === '=') zoom?.zoomTo(zoom.scale * zoomStep)
  else if (key === '-') zoom?.zoomTo(zoom.scale / zoomStep)
  else return false
  return true
}
