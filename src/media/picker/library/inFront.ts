import { onPageSeen } from '#platform/appLifecycle.ts'

/** Settles once the app is on screen: behind others the system lets it read nothing of the album. */
export function inFront() {
  if (document.visibilityState === 'visible') return Promise.resolve()
  return new Promise<void>((resolve) => {
    const stop = onPageSeen(() => {
      stop()
      resolve()
    })
  })
}
