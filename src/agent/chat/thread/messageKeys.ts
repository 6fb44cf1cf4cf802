import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { tabStops } from '#ui/layers/tabStops.ts'

const messageSelector = '[data-messages] > *, [data-archive-idx]'
const steps: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/**
 * The way of the keys through a conversation: the arrows lead from message to message, and the Tab key finds the buttons
 * of the one that has the focus, but of no other. It comes in at the newest.
 */
export function leadKeys(scroller: HTMLElement) {
  const screen = scroller.parentElement!
  const messages = () =>
    [...scroller.querySelectorAll<HTMLElement>(messageSelector)].filter(
      (message) => isDisplayed(message) && message.offsetHeight > 0,
    )
  const messageAround = (element: Element) => element.closest<HTMLElement>(messageSelector) ?? undefined
  const goTo = (message: HTMLElement | undefined) => {
    if (!message) return
    // A tap on it mustn't give it the focus, so it takes none before.
    message.tabIndex = -1
    message.focus()
  }

  /** Where the Tab key leads; nothing where the browser goes there by itself. */
  const nextStop = (from: Element, isBack: boolean) => {
    const here = messageAround(from)
    if (isBack && here && from !== here && tabStops(here)[0] === from) return here
    const isAhead = (stop: Element) =>
      Boolean(
        from.compareDocumentPosition(stop) &
          (isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING),
      )
    const ahead = tabStops(screen).filter(isAhead)
    if (isBack) ahead.reverse()
    const [next] = ahead
    const there = next && messageAround(next)
    if (!there || there === here) return undefined
    return here ? ahead.find((stop) => !messageAround(stop)) : messages().at(-1)
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target, shiftKey, altKey, ctrlKey, metaKey, defaultPrevented } = event
    if (defaultPrevented || altKey || ctrlKey || metaKey || !(target instanceof Element)) return
    const step = steps[key]
    const here = messageAround(target)
    let next: HTMLElement | undefined
    if (key === 'Tab') next = nextStop(target, shiftKey)
    else if (step && target === here) next = messages()[messages().indexOf(here) + step] ?? here
    if (!next) return
    event.preventDefault()
    if (messageAround(next) === next) goTo(next)
    else next.focus()
  }
  screen.addEventListener('keydown', onKeyDown)
  return () => screen.removeEventListener('keydown', onKeyDown)
}
