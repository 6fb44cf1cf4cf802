import { useEffect } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { openAttentionRoute, queueIosPushRoute } from '#shared/pendingRoutes.ts'
import { watchAuthPayload, watchLink } from './WatchLink.ts'

/** Keeps the watch in step with the session, and opens what is tapped on it. */
export function useWatch(ctl: MultiNodeController, status: string) {
  const signIn = useController(ctl, (ctl) => JSON.stringify(watchAuthPayload(ctl)))
  // A new status is a reason to try again.
  useEffect(() => void watchLink.syncWatchAuth(ctl), [ctl, status, signIn])
  useEffect(
    () =>
      watchLink.listenWatchRoutes((route) => void (openAttentionRoute(route) || queueIosPushRoute(route))),
    [],
  )
}
