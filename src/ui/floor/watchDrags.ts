import { isEditableElement } from '../editable.ts'
import type { Floor } from './Floor.ts'
import { FloorDrag } from './FloorDrag.ts'
import { listenAhead, moveFloor, sampleOf } from './moveFloor.ts'

/** The last pixels of what scrolls are lost in rounding. */
const tolerancePx = 2

const isScrolledToEnd = ({ clientHeight, scrollHeight, scrollTop }: Element) =>
  scrollHeight - scrollTop - clientHeight <= tolerancePx

const scrolls = (element: Element) => /auto|scroll/.test(getComputedStyle(element).overflowY)

/** Only where a grip is drawn: by the grip, or from the end of what scrolls. */
function canPush(target: Element, layer: Element) {
  const grip = layer.querySelector('[data-floor-grip]')
  if (!grip || !layer.contains(target) || isEditableElement(target)) return false
  if (grip.contains(target)) return true
  for (let inner = target; inner !== layer; inner = inner.parentElement!) {
    if (scrolls(inner) && !isScrolledToEnd(inner)) return false
  }
  return true
}

/** Lets a finger push the open floor up, and catch it on its way; the answer ends that. */
export function watchDrags(viewport: HTMLElement, layer: HTMLElement, floor: Floor) {
  const ended = new AbortController()
  const { signal } = ended
  let lose = () => {}
  listenAhead(viewport, signal)
  viewport.addEventListener(
    'touchstart',
    (event) => {
      lose()
      const { goingTo, open } = floor.held
      if (event.touches.length > 1) return
      if (!goingTo && !(open && canPush(event.target as Element, layer))) return
      const taken = goingTo && floor.take()
      if (taken) event.stopPropagation()
      const drag = new FloorDrag({ ...floor.held, goingTo }, sampleOf(event.touches[0]!, event.timeStamp))
      lose = moveFloor(event, drag, floor, { taken })
    },
    { capture: true, passive: true, signal },
  )
  return () => {
    ended.abort()
    lose()
  }
}
