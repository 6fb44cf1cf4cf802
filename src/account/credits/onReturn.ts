import { onPageSeen } from '#platform/appLifecycle.ts'

/** Calls back whenever the page may be seen again, and when the network is back. */
export function onReturn(listener: () => void) {
  const stop = onPageSeen(listener)
  window.addEventListener('online', listener)
  return () => {
    stop()
    window.removeEventListener('online', listener)
  }
}
