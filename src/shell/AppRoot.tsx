import { lazy, Suspense, useEffect, useState } from 'react'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { storedSession } from '#account/storedSession.ts'
import { watchLegacyTheme } from '#ui/theme/themes.ts'
import { needsLaunchConsent } from './boot/launchConsent.ts'
import { SessionShell } from './session/SessionShell.tsx'

const LaunchConsentGate = lazy(async () => ({
  default: (await import('#account/consent/LaunchConsentGate.tsx')).LaunchConsentGate,
}))

/** The app behind the consent that a first start in the phone's shell asks for. */
export function AppRoot() {
  const [agreed, setAgreed] = useState(() => !needsLaunchConsent())
  useEffect(() => watchLegacyTheme(), [])
  useEffect(() => {
    if (agreed) void import('#agent/chat/mirror/SessionMirror.ts').then(({ warmMirror }) => warmMirror())
  }, [agreed])
  if (agreed) return <SessionShell />
  return (
    <div className="app">
      <Suspense>
        <LaunchConsentGate
          relayUrl={storedSession.url ?? defaultRelayUrl()}
          onAgree={() => setAgreed(true)}
        />
      </Suspense>
    </div>
  )
}
