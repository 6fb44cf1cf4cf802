import { lazy, Suspense, startTransition, useEffect, useState } from 'react'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { storedSession } from '#account/storedSession.ts'
import { textsReady } from '#i18n/locale.ts'
import { deviceHints } from '#relay/http/DeviceHints.ts'
import { watchLegacyTheme } from '#ui/theme/themes.ts'
import { needsLaunchConsent } from './boot/launchConsent.ts'
import { CenterNotice } from './session/CenterNotice.tsx'
import { FirstSignIn } from './session/FirstSignIn.tsx'
import { signOutNotes } from './session/forgetAccount.ts'
import { usePageMachinery } from './usePageMachinery.ts'

const loadShell = () => import('./session/SessionShell.tsx')
const remembered = storedSession.rememberedSignInExists
if (remembered) void Promise.all([loadShell(), textsReady()]).catch(() => {})

const SessionShell = lazy(async () => ({ default: (await loadShell()).SessionShell }))
const LaunchConsentGate = lazy(async () => ({
  default: (await import('#account/consent/LaunchConsentGate.tsx')).LaunchConsentGate,
}))

/** Opens the database of transcripts before the first conversation asks for it. */
const warmOfflineCopy = async () => (await import('#agent/mirror/SessionMirror.ts')).warmMirror()

/** The app behind the consent that a first start in the phone's shell asks for, and behind the sign-in. */
export function AppRoot() {
  const [agreed, setAgreed] = useState(() => !needsLaunchConsent())
  const [signedIn, setSignedIn] = useState(remembered)
  useEffect(() => watchLegacyTheme(), [])
  useEffect(() => signOutNotes.resume(), [])
  useEffect(() => {
    if (agreed) void deviceHints.loadStorefrontCountry()
  }, [agreed])
  useEffect(() => {
    if (signedIn) void warmOfflineCopy().catch(() => {})
  }, [signedIn])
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
