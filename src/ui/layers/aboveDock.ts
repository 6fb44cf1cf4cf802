const docks = '.agent-chat-dock, .im-composer, .im-select-bar'

/**
 * A `ref` for what floats at the bottom of the screen: `--dock` tells it how high the dock of the chat on screen is, so
 * that nobody's words are covered.
 */
export function standAboveDock(element: HTMLElement | null) {
  const dock = [...document.querySelectorAll<HTMLElement>(docks)].find(isOnScreen)
  if (!element || !dock) return
  const measure = () => element.style.setProperty('--dock', `${dock.offsetHeight}px`)
  const sizes = new ResizeObserver(measure)
  sizes.observe(dock)
  measure()
  return () => sizes.disconnect()
}

/** Hidden pages keep their layout beside the screen. */
function isOnScreen(dock: HTMLElement) {
  const { width, right, left } = dock.getBoundingClientRect()
  return width > 0 && right > 0 && left < innerWidth
}
