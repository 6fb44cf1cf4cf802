/** Keeps the screen from going dark, where the platform can; the answer lets it. */
export function keepScreenOn(): () => void {
  let isWanted = true
  let lock: WakeLockSentinel | undefined
  const ask = async () => {
    if (document.visibilityState !== 'visible') return
    try {
      const granted = await navigator.wakeLock.request('screen')
      if (isWanted) lock = granted
      else await granted.release()
    } catch {
      // The screen then goes dark as it always does.
    }
  }
  // The platform takes the lock back whenever the page is hidden.
  const askAgain = () => void ask()
  document.addEventListener('visibilitychange', askAgain)
  askAgain()
  return () => {
    isWanted = false
    document.removeEventListener('visibilitychange', askAgain)
    lock?.release().catch(() => {})
  }
}
