/*
 * Checks `privacyGuideConsent` row by row: a name, the identity, the sign-in config and the
 * expected question.
 */
import { expect, test } from 'vitest'
import type { AccountIdentity } from '#shared/account/identity.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { privacyGuideConsent } from './privacyConsent.ts'

const consent = (accepted: boolean) => ({ consent: { current: 'v2', accepted, prompt: !accepted } })
/**
 * The default config counts as unavailable, so `source` is replaced to stand for a relay that has
 * answered.
 */
const server = { ...defaultSignInConfig, source: 'server' as const }

// An empty identity is a known account without consent data, while undefined means not known yet:
// with `v3` offered, the first is asked and the second is not.
test.each([
  ['the account’s own terms', consent(false), undefined, { version: 'v2', record: true, accepted: false }],
  ['terms that were accepted', consent(true), server, { version: 'v2', record: true, accepted: true }],
  ['nothing while the relay is silent', {}, defaultSignInConfig, undefined],
  ['nothing before the account is known', undefined, { ...server, consentVersion: 'v3' }, undefined],
  [
    'the relay’s terms',
    {},
    { ...server, consentVersion: 'v3' },
    { version: 'v3', record: true, accepted: false },
  ],
  ['this build’s terms', {}, server, { version: '2026-10-21', record: false, accepted: false }],
])('the privacy guide asks about %s', (_, identity, options, asked) =>
  expect(privacyGuideConsent(identity as AccountIdentity | undefined, options)).toEqual(asked),
)
