import { lightImpact } from '#platform/plugins/haptics.ts'
import { ignoreGhostClick } from '../gestures/ignoreGhostClick.ts'
import type { Floor } from './Floor.ts'
import type { FloorGesture, Sample } from './FloorGesture.ts'

export const sampleOf = ({ clientX: x, clientY: y }: Touch, at: number): Sample => ({ x, y, at })

/** iOS lets only those who listened before a touch keep it from scrolling. */
export const listenAhead = (element: HTMLElement, signal: AbortSignal) =>
  element.addEventListener('touchmove', () => {}, { passive: false, signal })

interface Options {
  /** The list by which the finger pulls. */
  list?: HTMLElement
  /** The finger has the floor already. */
  taken?: AbortSignal | undefined
}

/** Lets the finger that has just come move the floor, once that is what it means, until the answer is called. */
export function moveFloor(start: TouchEvent, gesture: FloorGesture, floor: Floor, options: Options) {
  const { identifier } = start.changedTouches[0]!
  const ended = new AbortController()
  const { signal } = ended
  let taken: AbortSignal | undefined
  let hasTicked = false

  const have = (floorTaken: AbortSignal) => {
    taken = floorTaken
    taken.addEventListener('abort', () => ended.abort())
    ignoreGhostClick()
    floor.tell(gesture)
  }
  const leave = (opens: boolean) => {
    ended.abort()
    if (!taken || taken.aborted) return
    if (opens) floor.open()
    else floor.close()
  }
  const lose = () => leave(gesture.opensWhenLost)

  /** Answers whether the browser is kept from scrolling. */
  const move = ({ changedTouches, timeStamp }: TouchEvent) => {
    const touch = [...changedTouches].find((touch) => touch.identifier === identifier)
    if (!touch) return false
    const does = gesture.move(sampleOf(touch, timeStamp))
    if (does === 'other') lose()
    if (does !== 'moves') return does === 'claims'
    if (!taken) have(floor.take(options.list))
    floor.follow(gesture.distance)
    floor.tell(gesture)
    if (gesture.isArmed && !hasTicked) void lightImpact()
    hasTicked ||= gesture.isArmed
    return true
  }

  if (options.taken) have(options.taken)
  // What was touched may leave the page meanwhile, but it hears on.
  const on = (name: 'touchmove' | 'touchend' | 'touchcancel', hear: (event: TouchEvent) => void) =>
    start.target!.addEventListener(name, hear as (event: Event) => void, { passive: false, signal })
  on('touchmove', (event) => {
    if (move(event) && event.cancelable) event.preventDefault()
  })
  on('touchend', (event) => {
    move(event)
    if (signal.aborted) return
    if (taken && event.cancelable) event.preventDefault()
    leave(gesture.opensWhenLifted())
  })
  on('touchcancel', lose)
  document.addEventListener('touchstart', lose, { capture: true, passive: true, signal })
  window.addEventListener('blur', lose, { signal })
  return lose
}
