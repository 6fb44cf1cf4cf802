/**
 * Watches single-finger taps that start in the top 56 px and clicks the button itself if no click
 * follows within 80 ms. Touchstart fills `tap`, moving or cancelling spoils it, and touchend takes
 * it and decides. The answer removes the listeners and also stops a rescue that is still waiting.
 */
const headerHeight = 56
const touchSlop = 10
const longestTapMs = 600
const clickWaitMs = 80
const repeatPauseMs = 350
const buttonLike = "button, [role='button'], a[href], label, summary, input, textarea, select"

interface Tap {
  x: number
  y: number
  at: number
  target: EventTarget | null
  moved: boolean
}

/** Clicks a button at the top of the screen when iOS's web view loses the click of a tap on it. */
export function installIosTapRescue(page: Document = document) {
  let tap: Tap | undefined
  let rescued: { element: Element; at: number } | undefined
  const ended = new AbortController()
  const { signal } = ended
  const ahead = { capture: true, passive: true, signal }

  page.addEventListener(
    'touchstart',
    ({ touches, target }) => {
      const [touch, other] = touches
      tap =
        touch && !other
          ? { x: touch.clientX, y: touch.clientY, at: Date.now(), target, moved: false }
          : undefined
    },
    ahead,
  )
  page.addEventListener(
    'touchmove',
    ({ touches: [touch] }) => {
      // Once moved stays moved, even if the finger comes back to where it began.
      if (tap && touch && Math.hypot(touch.clientX - tap.x, touch.clientY - tap.y) > touchSlop)
        tap.moved = true
    },
    ahead,
  )
  page.addEventListener(
    'touchcancel',
    () => {
      tap = undefined
    },
    ahead,
  )
  page.addEventListener(
    'touchend',
    (event) => {
      const done = tap
      tap = undefined
      if (!done || done.moved || Date.now() - done.at > longestTapMs || done.y > headerHeight) return
      const button = done.target instanceof Element && done.target.closest<HTMLElement>(buttonLike)
      if (button && !button.matches(':disabled')) void rescueLostClick(event, button)
    },
    ahead,
  )

  async function rescueLostClick(end: TouchEvent, button: HTMLElement) {
    // The wait comes first for a reason: this touchend is heard in the capture phase, before the
    // button's own handlers, so `defaultPrevented` tells nothing until they have run.
    if ((await clickComes()) || end.defaultPrevented || signal.aborted || !button.isConnected) return
    const now = Date.now()
    if (rescued?.element === button && now - rescued.at < repeatPauseMs) return
    rescued = { element: button, at: now }
    button.click()
  }

  const clickComes = () =>
    new Promise<boolean>((resolve) => {
      // A click anywhere on the page counts as the one awaited, not just one on the button.
      const clicked = () => resolve(true)
      page.addEventListener('click', clicked, { capture: true, once: true })
      setTimeout(() => {
        page.removeEventListener('click', clicked, { capture: true })
        resolve(false)
      }, clickWaitMs)
    })

  return () => ended.abort()
}
