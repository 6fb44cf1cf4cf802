import { useState, useSyncExternalStore } from 'react'
import { storedSession } from '#account/storedSession.ts'
import { isIos } from '#platform/native.ts'
import type { AppSession } from './appSession.ts'
import type { SessionFacts } from './sessionView.ts'
import { useHeldFor } from './useHeldFor.ts'

const outageBannerDelayMs = 3500
const signInFallbackDelayMs = 12_000

/** Everything that decides what the user sees of the session. */
export function useSessionFacts({ ctl, keeper }: AppSession): SessionFacts & { notice: string | undefined } {
  const status = useSyncExternalStore(ctl.onStatus.bind(ctl), () => ctl.status)
  const request = useSyncExternalStore(keeper.subscribe, keeper.snapshot)
  const connected = status === 'online' || status === 'pending'
  const [wasOnline, setWasOnline] = useState(connected)
  if (connected && !wasOnline) setWasOnline(true)

  const outage = useHeldFor(
    wasOnline && (status === 'offline' || status === 'connecting'),
    outageBannerDelayMs,
  )
  const givenUp = useHeldFor(status === 'disconnected', signInFallbackDelayMs)
  return {
    status,
    remembered: storedSession.rememberedSignInExists,
    wasOnline,
    showSignIn: request.showSignIn || givenUp,
    outage,
    isIos,
    notice: request.notice,
  }
}
