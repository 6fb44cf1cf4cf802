import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type AccountIdentity, legalConsentVersion } from '#shared/account/identity.ts'
import type { SignInConfig } from '#shared/account/loginConfig.ts'

/** Terms accepted before any sign-in, and those answered by somebody who was signed in. */
const answers = { offline: 'tovra.privacyGuideOffline', server: 'tovra.privacyGuide' } as const

/** Whether this phone was asked about that version before. */
export const consentVersionStored = (version: string, store: KeyValueStore = keyValue) =>
  Object.values(answers).some((key) => store.get(key) === version)

export const storeConsentVersion = (
  version: string,
  kind: keyof typeof answers,
  store: KeyValueStore = keyValue,
) => store.set(answers[kind], version)

export interface PrivacyGuideConsent {
  version: string
  /** The relay keeps the answer. */
  record: boolean
  accepted: boolean
}

/** Which terms the account has to answer to; nothing while that isn't known. */
export function privacyGuideConsent(
  identity: Pick<AccountIdentity, 'consent'> | undefined,
  options: Pick<SignInConfig, 'source' | 'consentVersion'> | undefined,
): PrivacyGuideConsent | undefined {
  if (identity?.consent) {
    const { current, accepted } = identity.consent
    return { version: current, record: true, accepted }
  }
  if (!options || options.source === 'unavailable') return
  const { consentVersion: version } = options
  if (!version) return { version: legalConsentVersion, record: false, accepted: false }
  return identity && { version, record: true, accepted: false }
}
