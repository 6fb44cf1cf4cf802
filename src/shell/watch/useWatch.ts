import { useEffect } from 'react'
import { storedSession } from '#account/storedSession.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { openAttentionRoute, queueIosPushRoute } from '#shared/pendingRoutes.ts'
import { watchAuthPayload, watchLink } from './WatchLink.ts'

/** Opens what was tapped on the watch; while nobody is signed in, or about to be again, it is nobody's. */
export function openWatched(
  ctl: Pick<MultiNodeController, 'httpAuth'>,
  route: string,
  stored: { readonly remember: boolean } = storedSession,
) {
  if (ctl.httpAuth() || stored.remember) void (openAttentionRoute(route) || queueIosPushRoute(route))
}

/** Keeps the watch in step with the session, and opens what is tapped on it. */
export function useWatch(ctl: MultiNodeController, status: string) {
  const signIn = useController(ctl, (ctl) => JSON.stringify(watchAuthPayload(ctl)))
  // A new status is a reason to try again.
  useEffect(() => void watchLink.syncWatchAuth(ctl), [ctl, status, signIn])
  useEffect(() => watchLink.listenWatchRoutes((route) => openWatched(ctl, route)), [ctl])
}
