/*
 * Checks which stored keys spare a start the consent question, each row with a store of its own in
 * memory.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { legalConsentVersion } from '#shared/account/identity.ts'
import { needsLaunchConsent } from './launchConsent.ts'

// The columns after the name are the stored keys, whether it runs in the phone's shell, and
// whether it asks.
test.each<[string, Record<string, string>, boolean, boolean]>([
  ['a first start on a phone', {}, true, true],
  ['a browser', {}, false, false],
  ['a remembered sign-in', { 'tovra.remember': '1', 'tovra.user': 'mia' }, true, false],
  ['one without a name', { 'tovra.remember': '1', 'tovra.user': '' }, true, true],
  [
    'the terms of today, agreed to before signing in',
    { 'tovra.privacyGuideOffline': legalConsentVersion },
    true,
    false,
  ],
  ['the terms of today', { 'tovra.privacyGuide': legalConsentVersion }, true, false],
  ['older terms', { 'tovra.privacyGuide': '2025-01-01' }, true, true],
])('%s', (_, stored, native, asks) => expect(needsLaunchConsent(memoryKeyValue(stored), native)).toBe(asks))
