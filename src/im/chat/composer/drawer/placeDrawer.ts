import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import { drawerHeight } from './drawerHeight.ts'
import { type StickerDrawer, slideMs } from './StickerDrawer.ts'

const easing = 'cubic-bezier(0.22, 1, 0.36, 1)'

interface Parts {
  drawer: StickerDrawer
  /** The page of the chat: what it holds keeps clear of `--kb` at the bottom. */
  page: HTMLElement
  /** What stands on the drawer and moves with it. */
  above: () => readonly (HTMLElement | null)[]
  /** A browser scrolls the thread by itself when its window grows. */
  onResize: () => void
}

/**
 * Gives the drawer the room of the keyboard: for the page one is as good as the other, so nothing moves when they change
 * places. The answer ends it.
 */
export function placeDrawer({ above, drawer, onResize, page }: Parts) {
  const root = document.documentElement
  let lift = 0

  function place(isMoved = false) {
    const { state } = drawer.snapshot()
    const { liveHeight, open, rememberedHeight } = getKeyboardState()
    const cover = Number.parseFloat(root.style.getPropertyValue('--kb')) || 0
    const { height: seen = window.innerHeight, offsetTop = 0 } = window.visualViewport ?? {}
    // Some phones make the window smaller for the keyboard, others lay it over the window.
    const taken = Math.max(0, liveHeight - Math.max(cover, window.innerHeight - seen - offsetTop))
    const height = drawerHeight({
      width: window.innerWidth,
      height: window.innerHeight + taken,
      keyboard: rememberedHeight,
    })
    page.style.setProperty('--drawer-height', `${height}px`)
    page.style.setProperty('--drawer-bottom', `${-taken}px`)
    const isThere = state === 'open' || state === 'returning'
    const next = isThere ? Math.max(height, liveHeight) - taken : cover
    if (isThere) page.style.setProperty('--kb', `${next}px`)
    else page.style.removeProperty('--kb')
    const slides = isMoved && (state === 'open' || state === 'closing') && !open
    if (slides && next !== lift) slide(lift, next)
    lift = next
  }

  function slide(from: number, to: number) {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
    for (const element of above())
      element?.animate([{ bottom: `${from}px` }, { bottom: `${to}px` }], { duration: slideMs, easing })
  }

  place()
  const stops = [
    drawer.subscribe(() => place(true)),
    subscribeKeyboardState((keyboard) => {
      drawer.keyboardChanged(keyboard)
      place()
    }),
  ]
  const resized = () => {
    onResize()
    place()
  }
  window.addEventListener('resize', resized)
  return () => {
    for (const stop of stops) stop()
    window.removeEventListener('resize', resized)
    page.style.removeProperty('--kb')
  }
}
