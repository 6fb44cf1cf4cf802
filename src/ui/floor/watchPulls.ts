import { isEditableElement } from '../editable.ts'
import type { Floor } from './Floor.ts'
import { listenAhead, moveFloor, sampleOf } from './moveFloor.ts'
import { PagePull } from './PagePull.ts'

const isAtTop = (element: Element) => element.scrollTop <= 0

function canPull(target: Element, list: Element) {
  if (isEditableElement(target)) return false
  for (let inner = target; inner !== list; inner = inner.parentElement!) if (!isAtTop(inner)) return false
  // The computers are few: one finger may bring them to their top and pull on.
  return isAtTop(list) || list.hasAttribute('data-code-host-scroll')
}

/** Lets a finger on a list that is at its top pull down the whole page; the answer ends that. */
export function watchPulls(list: HTMLElement, floor: Floor) {
  const ended = new AbortController()
  const { signal } = ended
  let lose = () => {}
  listenAhead(list, signal)
  list.addEventListener(
    'touchstart',
    (event) => {
      lose()
      if (event.touches.length > 1 || !canPull(event.target as Element, list)) return
      const pull = new PagePull(sampleOf(event.touches[0]!, event.timeStamp), () => isAtTop(list))
      lose = moveFloor(event, pull, floor, { list })
    },
    { passive: true, signal },
  )
  return () => {
    ended.abort()
    lose()
  }
}
