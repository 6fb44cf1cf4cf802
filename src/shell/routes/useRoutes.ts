/*
 * Ties a WaitingRoute and the launch intent to the life of the shell. Queued routes are drained on
 * mounting, on the push event and when either status of the controller changes; the intent is read
 * on mounting and whenever the app becomes active, and opens at once or joins the queue. Both ways
 * end in the same open, which minimizes the call before the route is followed.
 */
import { useEffect } from 'react'
import { useVoiceCall } from '#calls/ui/voiceCall.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { onMiniappDeepLink } from '#miniapps/host/deepLinks.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { readLaunchIntent } from '#platform/plugins/backgroundService.ts'
import { isCurrentRecipient } from '#relay/http/currentRecipient.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { emit, listen } from '#shared/events.ts'
import type { TabNavigator } from '../tabs/TabNavigator.ts'
import { colleagueFinder } from './colleagueFinder.ts'
import { openLaunchIntent } from './launchIntent.ts'
import { findHost, openRoute } from './openRoute.ts'
import { WaitingRoute } from './WaitingRoute.ts'

/**
 * Follows notifications to the places that they name, for as long as the shell is mounted. A call makes room, also for a
 * small app that an address opens.
 */
export function useRoutes(ctl: MultiNodeController, navigator: TabNavigator) {
  const { minimize: minimizeCall } = useVoiceCall()
  useEffect(() => {
    const services = {
      clock: systemClock,
      // WaitingRoute compares this key before and after its wait, so it has to differ when the
      // sign-in does. Without a token the route stays queued.
      signIn: () => (ctl.httpAuth()?.token ? signInKey(ctl) : undefined),
      isCurrentRecipient: (recipient: unknown) =>
        messagingFor(ctl).openChat.leadAway(isCurrentRecipient(ctl, recipient)),
      isHostKnown: (device: string) => findHost(ctl, device) !== undefined,
      open(route: string) {
        minimizeCall()
        void openRoute(route, { ctl, navigator, colleagueOf: colleagueFinder(ctl) })
      },
    }
    const waitingRoute = new WaitingRoute(services)
    const drain = () => void waitingRoute.drain()
    const readIntent = async () => {
      const intent = await readLaunchIntent()
      if (intent) await openLaunchIntent(intent, services)
    }
    const stops = [
      listen('tovra:ios-push-route', drain),
      listen('tovra:attention-open', minimizeCall),
      listen('tovra:attendance-open', minimizeCall),
      onMiniappDeepLink(() => {
        // A small app's address doesn't pass through openRoute, so the event is emitted here.
        minimizeCall()
        emit('tovra:notification-followed')
      }),
      ctl.onStatus(drain),
      ctl.onImStatus(drain),
      onAppActiveChange((active) => active && void readIntent()),
      () => window.removeEventListener('input', waitingRoute.userWrites),
    ]
    // userWrites is one function for the life of the object, so the cleanup above removes the very
    // listener that is added here.
    window.addEventListener('input', waitingRoute.userWrites)
    // A route may have been queued before these listeners existed.
    drain()
    void readIntent()
    return () => {
      // Also cancels a retry that is still on the clock, which removing the listeners wouldn't do.
      waitingRoute.end()
      for (const stop of stops) stop()
    }
  }, [ctl, navigator, minimizeCall])
}
