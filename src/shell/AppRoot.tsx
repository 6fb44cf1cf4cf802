import { lazy, Suspense, startTransition, useEffect, useState } from 'react'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { storedSession } from '#account/storedSession.ts'
import { watchLegacyTheme } from '#ui/theme/themes.ts'
import { needsLaunchConsent } from './boot/launchConsent.ts'
import { CenterNotice } from './session/CenterNotice.tsx'
import { FirstSignIn } from './session/FirstSignIn.tsx'
import { usePageMachinery } from './usePageMachinery.ts'

const loadShell = () => import('./session/SessionShell.tsx')
const remembered = storedSession.rememberedSignInExists
if (remembered) void loadShell().catch(() => {})

const SessionShell = lazy(async () => ({ default: (await loadShell()).SessionShell }))
const LaunchConsentGate = lazy(async () => ({
  default: (await import('#account/consent/LaunchConsentGate.tsx')).LaunchConsentGate,
}))

/** The app behind the consent that a first start in the phone's shell asks for, and behind the sign-in. */
export function AppRoot() {
  const [agreed, setAgreed] = useState(() => !needsLaunchConsent())
  const [signedIn, setSignedIn] = useState(remembered)
  useEffect(() => watchLegacyTheme(), [])
  usePageMachinery()
  if (!agreed) {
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
  return (
    <Suspense fallback={<CenterNotice text="" busy />}>
      {signedIn ? (
        <SessionShell />
      ) : (
        <FirstSignIn onConnecting={() => startTransition(() => setSignedIn(true))} />
      )}
    </Suspense>
  )
}
