import { useEffect, useState } from 'react'
import { defaultRelayUrl } from '#account/defaultRelayUrl.ts'
import { storedSession } from '#account/storedSession.ts'
import { isIos } from '#platform/native.ts'
import { deviceHints } from '#relay/http/DeviceHints.ts'
import { onDemand } from '#ui/onDemand.tsx'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { watchLegacyTheme } from '#ui/theme/themes.ts'
import { needsLaunchConsent } from './boot/launchConsent.ts'
import { sessionShell } from './boot/prepareApp.ts'
import { CenterNotice } from './session/CenterNotice.tsx'
import { FirstSignIn } from './session/FirstSignIn.tsx'
import { signOutNotes } from './session/forgetAccount.ts'
import { usePageMachinery } from './usePageMachinery.ts'

const LaunchConsentGate = onDemand(
  async () => (await import('#account/consent/LaunchConsentGate.tsx')).LaunchConsentGate,
)

/** Opens the database of transcripts before the first conversation asks for it. */
const warmOfflineCopy = async () => (await import('#agent/mirror/SessionMirror.ts')).warmMirror()

/** Older versions kept the recordings of calls where an iPhone shows them. */
const hideCallRecordings = async () => (await import('#calls/save/spools/callSpools.ts')).callSpoolMigration()

/** The app behind the consent that a first start in the phone's shell asks for, and behind the sign-in. */
export function AppRoot() {
  const [agreed, setAgreed] = useState(() => !needsLaunchConsent())
  const [signedIn, setSignedIn] = useState(() => storedSession.rememberedSignInExists)
  useEffect(() => watchLegacyTheme(), [])
  useEffect(() => signOutNotes.resume(), [])
  useEffect(() => {
    if (agreed) void deviceHints.loadStorefrontCountry()
    if (agreed && isIos) void hideCallRecordings().catch(() => {})
  }, [agreed])
  useEffect(() => {
    if (signedIn) void warmOfflineCopy().catch(() => {})
  }, [signedIn])
  usePageMachinery()
  if (!agreed) {
    return (
      <div className="app">
        <LaunchConsentGate
          relayUrl={storedSession.url ?? defaultRelayUrl()}
          onAgree={() => setAgreed(true)}
        />
      </div>
    )
  }
  if (signedIn) return <Fetched screen={sessionShell} waiting={<CenterNotice text="" busy />} />
  return <FirstSignIn onConnecting={() => void sessionShell.prepare().then(() => setSignedIn(true))} />
}
