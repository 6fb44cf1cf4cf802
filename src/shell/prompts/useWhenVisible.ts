import { useEffect, useEffectEvent } from 'react'

/** Runs the check now and each time the page comes back to the front. */
export function useWhenVisible(check: () => Promise<void>) {
  const run = useEffectEvent(() => {
    if (document.visibilityState === 'visible') void check()
  })
  useEffect(() => {
    const visible = () => run()
    visible()
    document.addEventListener('visibilitychange', visible)
    return () => document.removeEventListener('visibilitychange', visible)
  }, [])
}
