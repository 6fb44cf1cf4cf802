import { useEffect, useEffectEvent, useState } from 'react'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'

/** Runs something now and then again and again while the page is in sight. */
export function useVisiblePolling(run: () => unknown, intervalMs = 15_000, enabled = true) {
  const runNewest = useEffectEvent(run)
  const [polling] = useState(() => ({ current: undefined as VisiblePolling | undefined }))
  useEffect(() => {
    if (!enabled) return
    const started = new VisiblePolling(() => runNewest())
    polling.current = started
    started.start()
    const stopListening = onPageSeen(started.look)
    return () => {
      stopListening()
      started.stop()
    }
  }, [enabled, polling])
  useEffect(() => polling.current?.setInterval(intervalMs), [enabled, intervalMs, polling])
}
