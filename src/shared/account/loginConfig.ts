import { isRecord } from '../records.ts'
import { isConsentVersion } from './identity.ts'

type LoginPresentation = 'mainland' | 'overseas'

interface PhoneCountry {
  iso: 'CN'
  dialCode: '+86'
}

interface SignInOrigin {
  phoneCountries: PhoneCountry[]
  region: 'mainland' | 'other' | 'unknown'
  /** Whether the region was looked up by the phone's address. */
  regionSource: 'dbip' | 'unknown'
  dataVersion?: string
  consentVersion?: string
}

/** What the relay offers for signing in. */
export interface SignInOptions extends SignInOrigin {
  methods: { password: true; phone: boolean; google: boolean; apple?: boolean }
  presentation?: LoginPresentation
}

/** What the sign-in screen works from. */
export interface SignInConfig extends SignInOrigin {
  presentation: LoginPresentation
  methods: { password: true; phone: boolean; google: boolean; apple: boolean }
  /** The source of the region must be credited. */
  showAttribution: boolean
  /** How the relay named the presentation: well, not at all, wrongly, or no reply could be had. */
  source: 'server' | 'legacy' | 'invalid' | 'unavailable'
}

export const geoAttribution = { text: 'IP Geolocation by DB-IP', url: 'https://db-ip.com' } as const

const china: PhoneCountry = { iso: 'CN', dialCode: '+86' }
const dataVersionMaxLength = 128

export function parseSignInOptions(reply: unknown): SignInOptions | undefined {
  if (!isRecord(reply) || !isRecord(reply.methods)) return
  const { region, methods, regionSource, dataVersion, presentation, consentVersion } = reply
  const { password, phone, google, apple } = methods
  if (region !== 'mainland' && region !== 'other' && region !== 'unknown') return
  if (password !== true || typeof phone !== 'boolean' || typeof google !== 'boolean') return
  const offersChina = Array.isArray(reply.phoneCountries) && reply.phoneCountries.some(isChina)
  const isVersion = typeof dataVersion === 'string' && dataVersion.length <= dataVersionMaxLength
  return {
    region,
    methods: { password, phone: phone && offersChina, google, ...(typeof apple === 'boolean' && { apple }) },
    phoneCountries: offersChina ? [china] : [],
    regionSource: regionSource === 'dbip' ? 'dbip' : 'unknown',
    ...(isVersion && { dataVersion }),
    ...((presentation === 'mainland' || presentation === 'overseas') && { presentation }),
    ...(isConsentVersion(consentVersion) && { consentVersion }),
  }
}

const isChina = (country: unknown) =>
  isRecord(country) && country.iso === china.iso && country.dialCode === china.dialCode

/** The sign-in screen for a reply of the relay; only one that asks for it shows the ways in of other countries. */
export function signInPresentation(reply: unknown): SignInConfig {
  const options = parseSignInOptions(reply)
  if (!options) return defaultSignInConfig
  const { presentation = 'mainland', methods, phoneCountries, consentVersion, region, regionSource } = options
  const overseas = presentation === 'overseas'
  const isNamed = isRecord(reply) && reply.presentation !== undefined
  return {
    presentation,
    methods: {
      password: true,
      phone: methods.phone,
      google: overseas && methods.google,
      apple: overseas && methods.apple === true,
    },
    phoneCountries,
    ...(consentVersion !== undefined && { consentVersion }),
    region,
    regionSource,
    ...(options.dataVersion !== undefined && { dataVersion: options.dataVersion }),
    showAttribution: regionSource === 'dbip' && region !== 'unknown',
    source: options.presentation ? 'server' : isNamed ? 'invalid' : 'legacy',
  }
}

/** Used until the relay has answered, and when it can't. */
export const defaultSignInConfig: SignInConfig = {
  presentation: 'mainland',
  methods: { password: true, phone: true, google: false, apple: false },
  phoneCountries: [china],
  region: 'unknown',
  regionSource: 'unknown',
  showAttribution: false,
  source: 'unavailable',
}

/** The buttons of other services, in their order. On iOS Google never stands alone. */
export function overseasSignInMethods(
  { presentation, methods }: Pick<SignInConfig, 'presentation' | 'methods'>,
  platform: string,
): ('apple' | 'google')[] {
  if (presentation !== 'overseas') return []
  const google = methods.google ? (['google'] as const) : []
  if (platform === 'ios') return methods.apple ? ['apple', ...google] : []
  return platform === 'android' || platform === 'desktop' ? [...google] : []
}
