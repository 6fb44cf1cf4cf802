/*
 * Checks what a device tells a relay about itself, and when it may. The first tests build
 * DeviceHints over a faked App Store, faked app info and a clock moved by hand, so that time
 * limits pass without real waiting. The later ones keep acceptance per relay address in a memory
 * store: one follows a controller's provider as relays accept, the other goes through the sign-in
 * configurations that keep or remove a stored acceptance.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import type { ClientHints } from '#shared/account/requestHints.ts'
import {
  clientHintsAccepted,
  clientHintsHeader,
  installClientHints,
  recordClientHintsDecision,
} from './clientHints.ts'
import { DeviceHints } from './DeviceHints.ts'
import { relayNodes } from './relayNodes.ts'

const clock = new ManualClock()
const never = () => new Promise<never>(() => {})

const phone = (storefront: () => Promise<{ countryCode?: unknown } | undefined>, id = 'org.example.app') =>
  new DeviceHints({ platform: 'ios', appStore: () => ({ storefront }), appInfo: async () => ({ id }), clock })

test.each([
  ['CHN', { countryCode: 'CHN' }],
  ['CN', { cause: 'invalid', detail: 'CN' }],
  [7, { cause: 'invalid', detail: '7' }],
  ['', { cause: 'empty' }],
])('an App Store that names the country %j', async (countryCode, result) => {
  // Of these values CHN alone reaches the hints as `sf`. The number 7 is reported as the text "7",
  // and an empty string has a cause of its own.
  const device = phone(async () => ({ countryCode }))
  expect(await device.loadStorefrontCountry()).toEqual(result)
  expect(device.requestHints().sf).toBe(countryCode === 'CHN' ? 'CHN' : undefined)
})

test('an App Store that fails or is silent', async () => {
  const error = Object.assign(new Error('denied'), { code: 'E1' })
  expect(await phone(() => Promise.reject(error)).loadStorefront()).toEqual({
    cause: 'failed',
    detail: 'E1: denied',
  })
  // The call has to start before the clock moves, since its 1500 ms count from then; awaiting it
  // first would hang the test.
  const silent = phone(never).loadStorefront()
  await clock.advance(1500)
  expect(await silent).toEqual({ cause: 'timeout', detail: '1500ms' })
})

test('only an iPhone has a storefront and a bundle id, and is asked once at a time', async () => {
  const storefront = vi.fn(async () => ({ countryCode: 'USA' }))
  const device = phone(storefront)
  await Promise.all([device.loadStorefrontCountry(), device.loadStorefrontCountry(), device.loadBundleId()])
  // Two of the three calls want the country at the same moment and share one request to the App
  // Store.
  expect(storefront).toHaveBeenCalledOnce()
  expect(device.requestHints()).toMatchObject({ pf: 'ios', sf: 'USA', bid: 'org.example.app' })
  const nameless = phone(storefront, 'app')
  await nameless.loadBundleId()
  expect(nameless.requestHints().bid).toBeUndefined()
  const other = new DeviceHints({
    platform: 'android',
    // The same working App Store as above, so "not-ios" comes from the platform and not from a
    // missing store.
    appStore: () => ({ storefront }),
    appInfo: never,
    clock,
  })
  // `appInfo` never answers and the clock stands still, so this returns only if Android doesn't
  // wait for it.
  await other.loadBundleId()
  expect(await other.loadStorefront()).toEqual({ cause: 'not-ios' })
})

test('a shell that never names itself holds nobody up', async () => {
  const device = new DeviceHints({ platform: 'ios', appStore: () => undefined, appInfo: never, clock })
  const loaded = device.loadBundleId()
  await clock.advance(1200)
  await loaded
})

test('hints are sent once every relay has accepted them', () => {
  const store = memoryKeyValue()
  let provider: (() => ClientHints) | undefined
  let base = 'https://own.example.org/'
  const ctl = {
    httpAuth: () => ({ base, token: '' }),
    setClientHints: (next: () => ClientHints) => {
      provider = next
    },
  }
  installClientHints(ctl, store)
  // With no acceptance stored, installing returns before it hands over a provider.
  expect(provider).toBeUndefined()
  const accept = (url: string) =>
    recordClientHintsDecision(ctl, url, { source: 'server', hintsAccepted: true }, store)
  // The first of these calls stores a key and thereby installs the provider. It still yields
  // nothing, because the controller's own relay is missing.
  for (const { ws } of relayNodes) accept(ws)
  expect(provider?.()).toEqual({})
  accept(' wss://own.example.org ')
  expect(provider?.().pf).toBe('web')
  expect(clientHintsHeader('https://own.example.org', store)).toHaveProperty('x-tovra-hints')
  // The provider asks for the base anew each time, so moving to an unknown relay withholds the
  // hints without another install.
  base = 'https://new.example.org'
  expect(provider?.()).toEqual({})
})

test.each([
  [{ source: 'unavailable' }, true],
  [{ source: 'server', hintsAccepted: false }, true],
  [{ source: 'server', hintsAccepted: false, hintsRejected: true }, false],
  [{ source: 'legacy', hintsAccepted: true }, false],
  [{ source: 'invalid', hintsAccepted: true }, false],
] as const)('after %j a relay that accepted hints still does: %s', (config, accepted) => {
  const url = 'https://own.example.org'
  // The key must hold the normalised address, or the acceptance wouldn't be found. Legacy and
  // invalid sources remove it even with `hintsAccepted` set.
  const store = memoryKeyValue({ [`tovra.hintsOk:${url}`]: '1' })
  recordClientHintsDecision({ httpAuth: () => null, setClientHints: () => {} }, url, config, store)
  expect(clientHintsAccepted(url, store)).toBe(accepted)
})
