/*
 * Ties a polling to a component: one is started when its pane becomes active and `enabled` holds,
 * and stopped when either ends.
 */
import { useContext, useEffect, useEffectEvent, useState } from 'react'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { PaneActiveContext } from './layers/back.ts'

/** Runs something now and then again and again while it is in sight. */
export function useVisiblePolling(run: () => unknown, intervalMs = 15_000, enabled = true) {
  const runNewest = useEffectEvent(run)
  const isFollowed = useContext(PaneActiveContext) && enabled
  const [polling] = useState(() => ({ current: undefined as VisiblePolling | undefined }))
  useEffect(() => {
    if (!isFollowed) return
    const started = new VisiblePolling(() => runNewest())
    polling.current = started
    started.start()
    return () => started.stop()
  }, [isFollowed, polling])
  // Has to stand after the effect that starts the polling, as effects run in order: a new one gets
  // its interval here, and a changed interval reaches the running one without a restart.
  useEffect(() => polling.current?.setInterval(intervalMs), [isFollowed, intervalMs, polling])
}
