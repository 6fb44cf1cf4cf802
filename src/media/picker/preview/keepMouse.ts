/**
 * A `ref` for a button on the stage of a viewer, which takes hold of the mouse as soon as it is pressed and would get
 * the click, too.
 */
export function keepMouse(button: HTMLElement | null) {
  if (!button) return
  const ended = new AbortController()
  const keep = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') event.stopPropagation()
  }
  button.addEventListener('pointerdown', keep, { signal: ended.signal })
  return () => ended.abort()
}
