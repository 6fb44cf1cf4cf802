import { isRecord } from '../records.ts'

/** The legal standing of an account, as the relay tells it with many replies. */
export interface AccountIdentity {
  /** The account can't be used before it has a phone number. */
  bindRequired: boolean
  regime: 'mainland' | 'overseas' | null
  reason: string | null
  bindMethods: 'phone_cn'[]
  consent?: { current: string; accepted: boolean; prompt: boolean }
  /** The user had better add a way to sign in with one tap. */
  suggestQuickLogin?: boolean
}

/** The ways in which an account can be signed in to. */
export interface AccountSecurity {
  hasPassword: boolean
  googleLinked: boolean
  appleLinked: boolean
  phoneBound: boolean
  phoneMasked?: string | null
  /** The number is verified but doesn't serve to sign in. */
  phoneVerifiedOnly?: boolean
}

/** The version of the terms and of the privacy guide that come with this build. */
export const legalConsentVersion = '2026-10-21'

export const isConsentVersion = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9._-]{1,64}$/.test(value)

export function parseAccountIdentity(value: unknown): AccountIdentity | undefined {
  if (!isRecord(value) || typeof value.bindRequired !== 'boolean') return
  const { bindRequired, regime, reason, bindMethods, consent, suggestQuickLogin } = value
  const offersPhone = Array.isArray(bindMethods) && bindMethods.includes('phone_cn')
  return {
    bindRequired,
    regime: regime === 'mainland' || regime === 'overseas' ? regime : null,
    reason: typeof reason === 'string' && reason.trim() ? reason : null,
    bindMethods: offersPhone ? ['phone_cn'] : [],
    ...(isConsent(consent) && {
      consent: { current: consent.current, accepted: consent.accepted, prompt: consent.prompt },
    }),
    ...(typeof suggestQuickLogin === 'boolean' && { suggestQuickLogin }),
  }
}

const isConsent = (value: unknown): value is NonNullable<AccountIdentity['consent']> =>
  isRecord(value) &&
  isConsentVersion(value.current) &&
  typeof value.accepted === 'boolean' &&
  typeof value.prompt === 'boolean'

const maskedMaxLength = 32

export function parseAccountSecurity(value: unknown): AccountSecurity | undefined {
  if (!isRecord(value)) return
  const { hasPassword, googleLinked, appleLinked, phoneBound, phoneMasked, phoneVerifiedOnly } = value
  if (typeof hasPassword !== 'boolean' || typeof googleLinked !== 'boolean') return
  if (typeof appleLinked !== 'boolean' || typeof phoneBound !== 'boolean') return
  const isMasked =
    typeof phoneMasked === 'string' && phoneMasked !== '' && phoneMasked.length <= maskedMaxLength
  return {
    hasPassword,
    googleLinked,
    appleLinked,
    phoneBound,
    ...((phoneMasked === null || isMasked) && { phoneMasked }),
    ...(typeof phoneVerifiedOnly === 'boolean' && { phoneVerifiedOnly }),
  }
}
