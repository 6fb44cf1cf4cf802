/*
 * Covers the addresses of the relay's web pages and the removal of stored keys that are no longer
 * read.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { clearLegacyLoginKeys } from './legacyLoginKeys.ts'
import { loginPageUrl } from './loginPages.ts'

// The scheme goes from ws to http and wss to https, the port stays, and the relay's own path such
// as /ws is replaced.
test.each([
  [
    ' wss://relay.example:8443/ws ',
    'other',
    'https://relay.example:8443/terms?lang=zh&login_region=other&app=1',
  ],
  ['ws://10.0.0.2', undefined, 'http://10.0.0.2/terms?lang=zh&app=1'],
  ['https://relay.example/', 'mainland', 'https://relay.example/terms?lang=zh&login_region=mainland&app=1'],
] as const)('the terms of %s', (relay, region, url) =>
  expect(loginPageUrl(relay, 'terms', 'zh', region)).toBe(url),
)

test('keys of earlier builds go', () => {
  // The second key isn't on the removal list and must stay.
  const store = memoryKeyValue({ 'tovra.legalConsent': '1', 'tovra.node': 'cn' })
  expect(clearLegacyLoginKeys(store)).toEqual(['tovra.legalConsent'])
  expect(store.keys()).toEqual(['tovra.node'])
})
