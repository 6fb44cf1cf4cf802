import { type Rotation, sceneDelta } from './scene.ts'

const glideMs = 180

function middleOf(element: HTMLElement) {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** Does something that moves the picture, which then glides from where it was to where it is. */
export function glide(picture: HTMLElement, rotation: Rotation, change: () => void) {
  const before = middleOf(picture)
  change()
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const after = middleOf(picture)
  const { x, y } = sceneDelta({ x: before.x - after.x, y: before.y - after.y }, rotation)
  if (!x && !y) return
  picture.animate({ translate: [`${x}px ${y}px`, '0px 0px'] }, { duration: glideMs, easing: 'ease-out' })
}
