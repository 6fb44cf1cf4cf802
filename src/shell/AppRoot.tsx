import { useEffect, useState } from 'react'
import { LaunchConsentGate } from '#account/consent/LaunchConsentGate.tsx'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { storedSession } from '#account/storedSession.ts'
import { watchLegacyTheme } from '#ui/theme/themes.ts'
import { needsLaunchConsent } from './boot/launchConsent.ts'
import { SessionShell } from './session/SessionShell.tsx'

/** The app behind the consent that a first start in the phone's shell asks for. */
export function AppRoot() {
  const [agreed, setAgreed] = useState(() => !needsLaunchConsent())
  useEffect(() => watchLegacyTheme(), [])
  if (agreed) return <SessionShell />
  return (
    <div className="app">
      <LaunchConsentGate relayUrl={storedSession.url ?? defaultRelayUrl()} onAgree={() => setAgreed(true)} />
    </div>
  )
}
