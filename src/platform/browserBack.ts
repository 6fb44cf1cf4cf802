const isAppEntry = () => (history.state as { isAppEntry?: unknown } | null)?.isAppEntry === true

/**
 * Has a plain browser's Back button ask the app first. One history entry of the app's own lies above the page's: Back
 * takes it away, and it is put there again when the app had something to close. Otherwise the page is left.
 */
export function onBrowserBack(isTaken: () => boolean) {
  const addEntry = () => {
    if (!isAppEntry()) history.pushState({ isAppEntry: true }, '')
  }
  const left = () => {
    if (isAppEntry()) return
    if (isTaken()) addEntry()
    else history.back()
  }
  // A browser passes over entries that come before the user has touched the page.
  window.addEventListener('pointerdown', addEntry, true)
  window.addEventListener('keydown', addEntry, true)
  window.addEventListener('popstate', left)
  return () => {
    window.removeEventListener('pointerdown', addEntry, true)
    window.removeEventListener('keydown', addEntry, true)
    window.removeEventListener('popstate', left)
  }
}
