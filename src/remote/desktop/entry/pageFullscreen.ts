/** Not every browser lets a page say how the phone is to lie. */
type LockableOrientation = ScreenOrientation & { lock?: (orientation: 'landscape') => Promise<void> }

/** Fills the screen with the page, dialogs over it included, and has it lie. What the browser refuses isn't done. */
export async function enterPageFullscreen() {
  try {
    await document.documentElement.requestFullscreen()
    await (screen.orientation as LockableOrientation).lock?.('landscape')
  } catch {}
}

export function leavePageFullscreen() {
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {})
  screen.orientation?.unlock?.()
}

/** Also when somebody leaves by the browser's own means. */
export function onPageFullscreenLeft(listener: () => void) {
  const changed = () => !document.fullscreenElement && listener()
  document.addEventListener('fullscreenchange', changed)
  return () => document.removeEventListener('fullscreenchange', changed)
}
