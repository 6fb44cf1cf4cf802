import { consentVersionStored } from '#account/consent/privacyConsent.ts'
import { StoredSession } from '#account/storedSession.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { isNativeApp } from '#platform/native.ts'
import { legalConsentVersion } from '#shared/account/identity.ts'

/** A first start in the phone's shell; who has signed in or agreed before isn't asked again. */
export const needsLaunchConsent = (store: KeyValueStore = keyValue, native = isNativeApp) =>
  native &&
  !new StoredSession(store).rememberedSignInExists &&
  !consentVersionStored(legalConsentVersion, store)
