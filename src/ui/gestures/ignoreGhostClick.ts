/** The click comes so soon after the finger has gone, if it comes. */
const waitMs = 1500

/**
 * For a press that has done its work while the finger is still down: the click of that finger hits nothing, whatever has
 * come up beneath it. The next press counts again.
 */
export function ignoreGhostClick() {
  const ended = new AbortController()
  const { signal } = ended
  const end = () => ended.abort()
  const ahead = { capture: true, signal }
  window.addEventListener('pointerdown', end, ahead)
  window.addEventListener('keydown', end, ahead)
  for (const release of ['pointerup', 'pointercancel', 'touchend'] as const) {
    window.addEventListener(release, () => setTimeout(end, waitMs), { ...ahead, passive: true })
  }
  window.addEventListener(
    'click',
    (event) => {
      // Keyboards and screen readers count no clicks.
      if (event.detail === 0) return end()
      event.preventDefault()
      event.stopPropagation()
    },
    ahead,
  )
}
