import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { ClientHints } from '#shared/account/requestHints.ts'
import type { HttpAuth } from '../link.ts'
import { normalizeRelayUrl } from './addresses.ts'
import { deviceHints } from './DeviceHints.ts'
import type { LoginConfigResult } from './loginConfig.ts'
import { relayNodes } from './relayNodes.ts'

interface HintsController {
  httpAuth(): HttpAuth | null
  setClientHints(provider: () => ClientHints): void
}

const keyPrefix = 'tovra.hintsOk:'
const keyOf = (url: string) => keyPrefix + normalizeRelayUrl(url)

/** Whether that relay takes requests that carry hints; a strict web front refuses them. */
export const clientHintsAccepted = (url: string, store: KeyValueStore = keyValue) =>
  store.get(keyOf(url)) === '1'

/** The hints for that relay; none while it hasn't accepted them. */
export const clientHintsFor = (url: string, store?: KeyValueStore): ClientHints =>
  clientHintsAccepted(url, store) ? deviceHints.requestHints() : {}

export const clientHintsHeader = (url: string, store?: KeyValueStore) =>
  clientHintsAccepted(url, store) ? deviceHints.deviceHintsHeader() : {}

export const clientHintsLoginOptions = (url: string) => ({ hints: clientHintsFor(url) })

/** Waits for the country of the App Store account where it will be sent. */
export async function ensureStorefrontForHints(url: string): Promise<void> {
  if (deviceHints.clientPlatform !== 'ios' || deviceHints.storefrontCountry) return
  if (clientHintsAccepted(url)) await deviceHints.loadStorefrontCountry()
}

/** Lets the controller send hints, as soon as every relay that it talks to has accepted them. */
export function installClientHints(ctl: HintsController, store: KeyValueStore = keyValue) {
  if (!store.keys().some((key) => key.startsWith(keyPrefix))) return
  ctl.setClientHints(() => {
    const base = ctl.httpAuth()?.base
    const urls = [...relayNodes.map(({ ws }) => ws), ...(base ? [base] : [])]
    return urls.every((url) => clientHintsAccepted(url, store)) ? deviceHints.requestHints() : {}
  })
}

/** Remembers from a relay's sign-in configuration whether it takes hints; a relay that didn't answer decides nothing. */
export function recordClientHintsDecision(
  ctl: HintsController,
  url: string,
  {
    source,
    hintsAccepted,
    hintsRejected,
  }: Pick<LoginConfigResult, 'source' | 'hintsAccepted' | 'hintsRejected'>,
  store: KeyValueStore = keyValue,
) {
  if (hintsRejected || source === 'legacy' || source === 'invalid') store.remove(keyOf(url))
  else if (source === 'server' && hintsAccepted) {
    store.set(keyOf(url), '1')
    installClientHints(ctl, store)
  }
}
