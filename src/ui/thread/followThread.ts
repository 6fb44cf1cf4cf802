import { isEditableElement } from '../editable.ts'
import { followComposerKeyboard } from './followComposerKeyboard.ts'
import { hearRelease } from './hearRelease.ts'
import { hearTouch } from './hearTouch.ts'
import type { ThreadPosition, ThreadRows } from './ThreadPosition.ts'

interface Elements {
  scroller: HTMLElement
  /** All that scrolls in it. */
  content: HTMLElement
  composer: HTMLElement
  rows?: ThreadRows
}

const unfolding = '[aria-expanded="false"], details:not([open]) > summary'

/** Tells the position what the reader's hand and the sizes around the thread do; the answer ends it. */
export function followThread({ scroller, content, composer, rows }: Elements, position: ThreadPosition) {
  /** The field in which somebody writes, or the words that they have selected. */
  const inUse = () => {
    const { activeElement } = document
    const selection = document.getSelection()
    const selected = selection?.isCollapsed === false ? selection.anchorNode : null
    const node = isEditableElement(activeElement) ? activeElement : selected
    if (!node || !scroller.contains(node)) return undefined
    return node instanceof Element ? node : (node.parentElement ?? undefined)
  }
  const isInSight = (element: Element) => {
    const { bottom, top } = element.getBoundingClientRect()
    const view = scroller.getBoundingClientRect()
    return bottom > view.top && top < view.bottom
  }
  /** Words stay selected long after they were copied: whoever has gone on to others is done with them. */
  const isInUse = () => {
    const element = inUse()
    return element !== undefined && (isEditableElement(element) || isInSight(element))
  }
  position.attach(scroller, rows, isInUse)
  const ended = new AbortController()
  const quiet = { passive: true, signal: ended.signal }
  let lastY: number | undefined
  let touchEnd = 0
  /** What a finger or the mouse presses. */
  let pressed: Element | undefined
  /** That, or else what is in use, and where it is. */
  let held: { element: Element; top: number; scrolled: number; isInSight: boolean } | undefined
  const seeHeld = () => {
    const isShown = pressed && pressed.getClientRects().length > 0
    const element = isShown ? pressed : inUse()
    if (!element) {
      held = undefined
      return
    }
    const { top } = element.getBoundingClientRect()
    held = { element, top, scrolled: scroller.scrollTop, isInSight: isInSight(element) }
  }
  const press = ({ target }: Event) => {
    cancelAnimationFrame(touchEnd)
    position.touchStarted()
    pressed = target as Element
    seeHeld()
  }
  const move = ({ target, touches }: TouchEvent) => {
    const y = touches[0]?.clientY ?? 0
    const isDown = y > (lastY ?? y)
    const hasMoved = y !== (lastY ?? y)
    lastY = y
    if (hasMoved && !scrollsInside(target, scroller, isDown)) position.moved(isDown)
  }
  const end = () => {
    pressed = undefined
    seeHeld()
    touchEnd = requestAnimationFrame(() => position.touchEnded())
  }

  scroller.addEventListener('focusin', seeHeld, quiet)
  scroller.addEventListener(
    'scroll',
    () => {
      // The word of a putting back comes late: what has come in since isn't put back yet.
      if (scroller.scrollTop !== held?.scrolled) seeHeld()
      position.updateStickToBottom()
    },
    quiet,
  )
  scroller.addEventListener(
    'wheel',
    ({ target, deltaY, ctrlKey }) => {
      if (deltaY && !ctrlKey && !scrollsInside(target, scroller, deltaY < 0)) position.moved(deltaY < 0)
    },
    quiet,
  )
  scroller.addEventListener(
    'touchstart',
    (event) => {
      lastY = event.touches[0]?.clientY
      press(event)
      blurOnBackgroundTap(event.target)
      hearTouch(event, { move, end })
    },
    quiet,
  )
  // A button that moved away under a pressed mouse wouldn't be clicked.
  scroller.addEventListener(
    'pointerdown',
    (event) => {
      if (event.pointerType !== 'mouse') return
      press(event)
      hearRelease(end)
    },
    quiet,
  )
  scroller.addEventListener(
    'click',
    ({ target }) => {
      if (target instanceof Element && target.closest(unfolding)) position.unfolded()
    },
    { ...quiet, capture: true },
  )

  const sizes = new ResizeObserver(() => {
    // Whoever has left a half written field reads something else by now.
    const before = held?.isInSight ? held : undefined
    const putBack = () => {
      seeHeld()
      const moved = before && held?.element === before.element ? held.top - before.top : 0
      // Even to stay in place would end a smooth scrolling.
      if (moved) scroller.scrollTop += moved
    }
    // What comes in above doesn't push it away.
    putBack()
    position.resized()
    // Away from the end that keeps the first row in sight, and something below it may have grown.
    putBack()
    seeHeld()
  })
  sizes.observe(content, { box: 'border-box' })
  const stopKeyboard = followComposerKeyboard({
    viewport: window.visualViewport,
    container: scroller,
    composer,
    shouldFollow: () => position.isFollowing && !isInUse(),
    followTail: () => position.scrollToBottom(),
    canAdjust: () => !position.isFrozen,
  })
  return () => {
    ended.abort()
    sizes.disconnect()
    stopKeyboard()
  }
}

/** A code block or an output under the finger scrolls first, as long as it can. */
function scrollsInside(target: EventTarget | null, scroller: HTMLElement, towardsStart: boolean) {
  for (
    let element = target instanceof Element ? target : null;
    element && element !== scroller;
    element = element.parentElement
  ) {
    const { scrollTop, scrollHeight, clientHeight } = element
    if (scrollHeight <= clientHeight || !/auto|scroll|overlay/.test(getComputedStyle(element).overflowY))
      continue
    if (towardsStart ? scrollTop > 0 : scrollHeight - clientHeight - scrollTop > 1) return true
  }
  return false
}

/** Touching the thread ends the writing, unless the finger goes to a field or a button in it. */
function blurOnBackgroundTap(target: EventTarget | null) {
  const focused = document.activeElement
  if (!isEditableElement(focused) || !(target instanceof Element)) return
  if (!isEditableElement(target) && !target.closest('button')) focused.blur()
}
