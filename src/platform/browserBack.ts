/** As many Backs reach the app even if it is still busy with the first. */
const ownEntries = 5

/** How many entries of the app's own lie between the current one and the page's, itself included. */
function height() {
  const { appEntry } = (history.state ?? {}) as { appEntry?: unknown }
  return typeof appEntry === 'number' ? appEntry : 0
}

/**
 * Has a plain browser's Back button ask the app first. History entries of the app's own lie above the page's, and each
 * Back uses one up. With nothing left to close, the page is left by way of its own entry, for there may be none before it.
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
    if (!isTaken()) history.go(-Math.max(last, 1))
    // The used entries still count; new ones would come without a touch.
    else if (last <= 1) history.go(ownEntries - last)
  }
  // Browsers pass over entries that were added without a touch, and a finger is one only once it is lifted.
  window.addEventListener('pointerup', addEntries, true)
  window.addEventListener('keydown', addEntries, true)
  window.addEventListener('popstate', moved)
  return () => {
    window.removeEventListener('pointerup', addEntries, true)
    window.removeEventListener('keydown', addEntries, true)
    window.removeEventListener('popstate', moved)
  }
}
