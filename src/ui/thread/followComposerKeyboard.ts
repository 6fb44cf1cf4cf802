/*
 * Turns what happens around a scrolling thread and its composer into calls on a `TailKeeper`,
 * which decides whether to scroll. The keeper reads the container's sizes through `measure` at the
 * moment it asks and moves it through `scrollTo`. Size changes are gathered into one `resized`
 * call per frame, while scrolls and the reader's hand are passed on at once.
 */
import { isEditableElement } from '../editable.ts'
import { hearTouch } from './hearTouch.ts'
import { TailKeeper, type Thread } from './tailKeeper.ts'

type Options = Omit<Thread, 'measure' | 'scrollTo' | 'now'> & {
  viewport?: VisualViewport | null
  /** The scrolling thread. */
  container: HTMLElement
  composer: HTMLElement
}

const bringsKeyboard = (target: Element) => isEditableElement(target) && !target.matches(':disabled')

/** Keeps a thread where it is while the composer below it grows and the keyboard moves; the answer ends it. */
export function followComposerKeyboard({ viewport, container, composer, ...thread }: Options) {
  const keeper = new TailKeeper({
    ...thread,
    now: () => performance.now(),
    measure: () => ({
      top: container.scrollTop,
      height: container.clientHeight,
      width: container.clientWidth,
      content: container.scrollHeight,
    }),
    scrollTo: (top) => {
      container.scrollTop = top
    },
  })

  let frame = 0
  const soon = () => {
    // The id stays nonzero while a frame is pending, so a burst of resizes asks for one frame
    // only; the callback sets it to 0 first, so that the next change can ask again.
    frame ||= requestAnimationFrame(() => {
      frame = 0
      keeper.resized()
    })
  }
  const entered = ({ target }: Event) => {
    if (!(target instanceof Element) || !(bringsKeyboard(target) || target.closest('[data-opens-drawer]')))
      return
    keeper.composerEntered()
    soon()
  }

  const ended = new AbortController()
  const quiet = { passive: true, signal: ended.signal }
  const ahead = { ...quiet, capture: true }
  composer.addEventListener('focusin', entered, quiet)
  composer.addEventListener('pointerdown', entered, quiet)
  container.addEventListener('pointerdown', () => keeper.userMoves('pointer'), quiet)
  const touch = { move: () => keeper.userMoves('touch'), end: () => keeper.released('touch') }
  const touched = (event: TouchEvent) => {
    touch.move()
    hearTouch(event, touch)
  }
  container.addEventListener('touchstart', touched, quiet)
  container.addEventListener('wheel', () => keeper.userMoves('wheel'), quiet)
  container.addEventListener('scroll', () => keeper.scrolled(), quiet)
  // Heard on the document and in the capture phase, because the pointer may be let go outside the
  // thread.
  document.addEventListener('pointerup', () => keeper.released('pointer'), ahead)
  document.addEventListener('pointercancel', () => keeper.released('pointer'), ahead)
  viewport?.addEventListener('resize', soon, quiet)
  const sizes = globalThis.ResizeObserver && new ResizeObserver(soon)
  sizes?.observe(container)

  return () => {
    ended.abort()
    sizes?.disconnect()
    // A frame that is still pending would call the keeper after the end.
    cancelAnimationFrame(frame)
  }
}
