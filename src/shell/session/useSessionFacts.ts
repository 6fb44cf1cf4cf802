/*
 * Joins the controller's status, the keeper's request and the stored sign-in into the facts the
 * session view is chosen by. Two delays keep short interruptions from changing the page.
 */
import { useState, useSyncExternalStore } from 'react'
import { storedSession } from '#account/storedSession.ts'
import { isIos } from '#platform/native.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import type { AppSession } from './appSession.ts'
import type { SessionFacts } from './sessionView.ts'
import { useHeldFor } from './useHeldFor.ts'

const outageBannerDelayMs = 3500
const signInFallbackDelayMs = 12_000

/** Everything that decides what the user sees of the session. */
export function useSessionFacts({ ctl, keeper }: AppSession): SessionFacts & { notice: string | undefined } {
  const status = useSyncExternalStore(ctl.onStatus.bind(ctl), () => ctl.status)
  const request = useSyncExternalStore(keeper.subscribe, keeper.snapshot)
  // Signing out changes these two even where the status stays as it is.
  const remembered = useController(ctl, () => storedSession.rememberedSignInExists)
  const isSignedIn = useController(ctl, (ctl) => ctl.httpAuth() !== null)
  const connected = isLinked(status)
  const [wasOnline, setWasOnline] = useState(connected)
  // Set while rendering, so React renders again before anything is shown. It never goes back to
  // false, which lets later code tell an outage from a first connection.
  if (connected && !wasOnline) setWasOnline(true)

  // Asks the keeper's own flag, since the one derived below depends on this result.
  const givenUp = useHeldFor(status === 'disconnected' && !request.isRenewing, signInFallbackDelayMs)
  const showSignIn = request.showSignIn || givenUp
  const isRenewing = status === 'disconnected' && isSignedIn && remembered && !showSignIn
  // Going from `offline` to `connecting` keeps the condition true and the 3500 ms running.
  const outage = useHeldFor(
    wasOnline && (status === 'offline' || status === 'connecting' || isRenewing),
    outageBannerDelayMs,
  )
  return {
    status,
    remembered,
    wasOnline,
    showSignIn,
    isRenewing,
    outage,
    isIos,
    notice: request.notice,
  }
}
