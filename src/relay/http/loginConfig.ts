import { type Clock, systemClock } from '#platform/clock.ts'
import { defaultSignInConfig, type SignInConfig, signInPresentation } from '#shared/account/loginConfig.ts'
import { errorMessage } from '../errors.ts'
import { normalizeRelayUrl } from './addresses.ts'
import { deviceHints } from './DeviceHints.ts'
import { requestLanguage } from './requestLanguage.ts'
import { isTimeout, timedRequest } from './timedRequest.ts'

export interface LoginConfigResult extends SignInConfig {
  /** The relay answered a request that carried client hints. */
  hintsAccepted?: boolean
  /** The relay can be reached only without them. */
  hintsRejected?: true
  /** Why there is no answer; the configuration is the default one then. */
  error?: string
}

const timeoutMs = 8000

/** The relay answered, but not with a configuration; or it took too long. */
class NoConfigError extends Error {}

/** Asks a relay what signing in there needs. It never fails. */
export async function fetchLoginConfig(
  relayUrl: string,
  fetchImpl: typeof fetch = fetch,
  hintsHeader: () => Record<string, string> = deviceHints.deviceHintsHeader,
  clock: Clock = systemClock,
): Promise<LoginConfigResult> {
  const url = `${normalizeRelayUrl(relayUrl)}/auth/login/config`
  const read = (headers: Record<string, string>) =>
    timedRequest(clock, timeoutMs, async (signal) => {
      const reply = await fetchImpl(url, { headers, cache: 'no-store', signal })
      if (!reply.ok) throw new NoConfigError(`HTTP ${reply.status}`)
      const body: unknown = await reply.json().catch((error: unknown) => {
        throw new NoConfigError(`HTTP ${reply.status} (${errorMessage(error) || 'not JSON'})`)
      })
      return signInPresentation(body)
    })
  const unavailable = (error: unknown) => ({
    ...defaultSignInConfig,
    error: isTimeout(error) ? requestLanguage().tr('请求超时') : errorMessage(error),
  })

  const headers = hintsHeader()
  const hintsAccepted = 'x-tovra-hints' in headers
  try {
    return { ...(await read(headers)), hintsAccepted }
  } catch (error) {
    if (!hintsAccepted || error instanceof NoConfigError || isTimeout(error)) return unavailable(error)
  }
  try {
    return { ...(await read({})), hintsAccepted: false, hintsRejected: true }
  } catch (error) {
    return unavailable(error)
  }
}

/** Asks what signing in needs once this device knows all that it may tell. */
export async function loadLoginConfigWithHints(relayUrl: string): Promise<LoginConfigResult> {
  await Promise.all([deviceHints.loadStorefrontCountry(), deviceHints.loadBundleId()])
  return fetchLoginConfig(relayUrl)
}
