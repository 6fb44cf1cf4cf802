/** Moves a strip of buttons sideways until all of this one is in sight. */
export function showInStrip({ offsetLeft, offsetWidth, parentElement: strip }: HTMLElement) {
  if (!strip) return
  const { clientWidth, scrollLeft } = strip
  strip.scrollLeft = Math.min(offsetLeft, Math.max(scrollLeft, offsetLeft + offsetWidth - clientWidth))
}
