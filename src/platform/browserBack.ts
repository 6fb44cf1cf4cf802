/** As many quick Backs reach the app, even if it is still busy with the first. */
const ownEntries = 3

/** How many entries of the app's own lie between the current one and the page's, itself included. */
function height() {
  const { appEntry } = (history.state ?? {}) as { appEntry?: unknown }
  return typeof appEntry === 'number' ? appEntry : 0
}

/**
 * Has a plain browser's Back button ask the app first. History entries of the app's own lie above the page's: Back takes
 * one away, and it is put there again when the app had something to close. Otherwise the page is left.
 */
export function onBrowserBack(isTaken: () => boolean) {
  let last = height()
  const addEntries = () => {
    for (last = height(); last < ownEntries; ) history.pushState({ appEntry: ++last }, '')
  }
  const moved = () => {
    const isForward = height() > last
    last = height()
    if (isForward) return
    if (isTaken()) addEntries()
    else history.back()
  }
  // A browser passes over entries that come before the user has touched the page.
  window.addEventListener('pointerdown', addEntries, true)
  window.addEventListener('keydown', addEntries, true)
  window.addEventListener('popstate', moved)
  return () => {
    window.removeEventListener('pointerdown', addEntries, true)
    window.removeEventListener('keydown', addEntries, true)
    window.removeEventListener('popstate', moved)
  }
}
