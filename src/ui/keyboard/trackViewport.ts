import { type Clock, systemClock } from '#platform/clock.ts'
import { isEditableElement } from '../editable.ts'
import { setKeyboardState } from '../keyboard.ts'
import { nativeScrollsRoot, readIpadKeyboard, subscribeIpadKeyboard } from './nativeKeyboard.ts'
import { hasTouchKeyboard } from './touchKeyboard.ts'
import { keyboardStateOf, nothingTracked, type Reading, settle, viewportStep } from './viewportStep.ts'

const afterOpening = [0, 50, 150, 350, 700, 1000]
const afterFocusChange = [0, 50, 150, 350, 700, 1200]
const settlingMs = 160

let keyboardHeights = nothingTracked().keyboardHeights

/** Takes the focus from a field that kept it while the keyboard was put away; says whether it did. */
function blurOnKeyboardClose(wasOpen: boolean, open: boolean, focused: Element | null) {
  if (!wasOpen || open || !(focused instanceof HTMLElement)) return false
  if (!focused.matches('input, textarea') && !focused.isContentEditable) return false
  focused.blur()
  return true
}

function read(viewport: VisualViewport, now: number): Reading {
  const focused = document.activeElement
  const nativeScroll = nativeScrollsRoot() && !(focused instanceof HTMLIFrameElement)
  return {
    now,
    innerHeight: window.innerHeight,
    viewport,
    scrollY: window.scrollY,
    fieldFocused: isEditableElement(focused),
    touchKeyboard: hasTouchKeyboard(),
    nativeScroll,
    ipad: nativeScroll ? readIpadKeyboard() : undefined,
  }
}

/**
 * Follows the on-screen keyboard for the whole app: `kb-up` and `--kb` on the root element, and the
 * keyboard state. The answer ends it.
 */
export function trackKeyboardViewport(
  viewport: VisualViewport | null | undefined,
  clock: Clock = systemClock,
) {
  if (!viewport) return () => {}
  const root = document.documentElement
  let tracked = nothingTracked(keyboardHeights)
  let scheduled: (() => void)[] = []
  let cancelSettling = () => {}
  /** The phone was put away, or shows something else, and its keyboard with it: nobody has left the field. */
  let isPutAway = false

  function publish(next: typeof tracked) {
    tracked = next
    keyboardHeights = next.keyboardHeights
    setKeyboardState(keyboardStateOf(next))
  }

  function update() {
    const last = tracked
    const { next, scrollToTop, unsettled } = viewportStep(last, read(viewport!, clock.now()))
    cancelSettling()
    if (scrollToTop) window.scrollTo(0, 0)
    // A phone that is turned or unfolded shows another height, too, and somebody types on.
    if (next.width === last.width && !isPutAway)
      blurOnKeyboardClose(last.open, next.open, document.activeElement)
    root.classList.toggle('kb-up', next.open)
    if (next.cover !== last.cover) root.style.setProperty('--kb', `${next.cover}px`)
    if (unsettled) cancelSettling = clock.after(settlingMs, () => publish(settle(tracked)))
    publish(next)
    if (next.fix && !last.open) schedule(afterOpening)
  }

  function schedule(delays: readonly number[]) {
    scheduled.push(...delays.map((ms) => clock.after(ms, update)))
  }

  function dropScheduled() {
    for (const cancel of scheduled) cancel()
    scheduled = []
  }

  function focusChanged() {
    dropScheduled()
    if (!isEditableElement(document.activeElement)) tracked = { ...tracked, fix: undefined }
    schedule(afterFocusChange)
  }

  const ended = new AbortController()
  const { signal } = ended
  viewport.addEventListener('resize', update, { signal })
  viewport.addEventListener('scroll', update, { signal })
  window.addEventListener('scroll', update, { signal, passive: true })
  window.addEventListener('focusin', focusChanged, { signal })
  window.addEventListener('focusout', focusChanged, { signal })
  const putAway = () => {
    isPutAway = true
  }
  const usedAgain = () => {
    isPutAway = false
  }
  window.addEventListener('blur', putAway, { signal })
  // The page may hear that the keyboard has gone only when somebody is back.
  for (const name of ['pointerdown', 'input'])
    window.addEventListener(name, usedAgain, { signal, capture: true, passive: true })
  const unsubscribe = subscribeIpadKeyboard(update)
  update()

  return () => {
    ended.abort()
    unsubscribe()
    dropScheduled()
    cancelSettling()
    root.classList.remove('kb-up')
    root.style.removeProperty('--kb')
    setKeyboardState({ ...keyboardStateOf(tracked), open: false, liveHeight: 0 })
  }
}
