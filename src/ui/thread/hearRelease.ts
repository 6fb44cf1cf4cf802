/** Hears when the mouse is let go, wherever it is by then. */
export function hearRelease(released: () => void) {
  const over = new AbortController()
  const ahead = { capture: true, passive: true, signal: over.signal }
  const look = ({ type, buttons }: PointerEvent) => {
    // A scroll bar, a menu or another window may have kept the release for itself.
    if (type === 'pointermove' && buttons) return
    over.abort()
    released()
  }
  for (const name of ['pointermove', 'pointerup', 'pointercancel'] as const)
    window.addEventListener(name, look, ahead)
}
