/** Shows something again whenever an area or what is in it changes its size, until somebody scrolls on there. */
export function keepInSight(area: HTMLElement, show: () => void) {
  const ended = new AbortController()
  const sizes = new ResizeObserver(show)
  for (const part of [area, ...area.children]) sizes.observe(part)
  const stop = () => {
    sizes.disconnect()
    ended.abort()
  }
  for (const start of ['pointerdown', 'wheel', 'keydown'])
    area.addEventListener(start, stop, { passive: true, signal: ended.signal })
  return stop
}
