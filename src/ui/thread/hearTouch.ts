interface Rest {
  move: (event: TouchEvent) => void
  end: () => void
}

/**
 * Hears how a touch goes on. An element that is replaced under the finger still gets its events; what it stood in
 * doesn't.
 */
export function hearTouch({ target }: TouchEvent, { move, end }: Rest) {
  const over = new AbortController()
  const quiet = { passive: true, signal: over.signal }
  const lifted = ({ targetTouches }: TouchEvent) => {
    if (targetTouches.length) return
    over.abort()
    end()
  }
  const touched = target as HTMLElement
  touched.addEventListener('touchmove', move, quiet)
  touched.addEventListener('touchend', lifted, quiet)
  touched.addEventListener('touchcancel', lifted, quiet)
}
