/*
 * Checks the path from a raw relay reply to a typed consent result: lenient parsing of the state,
 * the mapping of HTTP statuses, and the requests the transport sends through a fake call. The last
 * tests cover the provider list in the card's text and the local date.
 */
import { expect, test } from 'vitest'
import { aiConsentResult, aiConsentTransport } from './aiConsentState.ts'
import { aiConsentBody, localDateText } from './aiConsentTexts.ts'

const state = { version: 'ai-1', accepted: true, recorded: true, providers: [], services: [] }

test('a state is read leniently but comes out clean', () => {
  // ` m1 ` and `m1` merge after trimming; the blank, the number and the 65-character name drop
  // out. That leaves 71 names, cut to 64: `m1` and `n0` to `n62`.
  const models = [' m1 ', 'm1', '', 5, 'x'.repeat(65), ...Array.from({ length: 70 }, (_, i) => `n${i}`)]
  // A `recorded` of `'no'` still comes out true, as only a literal `false` turns it off. The zero
  // `withdrawnAt` and the empty `surface` are left out altogether.
  const result = aiConsentResult(200, {
    ...state,
    acceptedAt: 5,
    surface: '',
    withdrawnAt: 0,
    recorded: 'no',
    providers: [null, { name: ' A ', models }, { name: 'A' }, { name: ' ' }, { name: 'B' }],
    services: [
      { name: 'S', features: ['speech', 'tea', 'speech'] },
      { name: 'T', features: ['tea'] },
    ],
  })
  expect(result).toEqual({
    kind: 'ok',
    state: {
      ...state,
      acceptedAt: 5,
      providers: [
        { name: 'A', models: ['m1', ...Array.from({ length: 63 }, (_, i) => `n${i}`)] },
        { name: 'B', models: [] },
      ],
      services: [{ name: 'S', features: ['speech'] }],
    },
  })
})

test.each<[number, unknown, object]>([
  [200, { ...state, version: 'a b' }, { kind: 'error', detail: 'bad response' }],
  [200, [], { kind: 'error', detail: 'bad response' }],
  [405, {}, { kind: 'unsupported', detail: 'HTTP 405' }],
  [503, { code: 'identity_unsupported' }, { kind: 'unsupported', detail: 'identity_unsupported' }],
  [503, { code: 'busy', error: ' later ' }, { kind: 'error', detail: 'later' }],
  [500, undefined, { kind: 'error', detail: 'HTTP 500' }],
])('%d %j', (status, body, result) => expect(aiConsentResult(status, body)).toEqual(result))

test('the calls go to the account API and never fail', async () => {
  const sent: unknown[] = []
  // The second reply has no status, so its error text becomes the detail directly. The third has
  // one and is judged by its status and code.
  const replies = [
    { ok: true, status: 200, body: state },
    { ok: false, code: 'network', error: '连不上服务器' },
    { ok: false, status: 503, code: 'identity_unsupported', error: 'old' },
  ]
  const transport = aiConsentTransport(async (...call) => {
    sent.push(call)
    return replies.shift()!
  })
  expect(await transport.get()).toEqual({ kind: 'ok', state })
  expect(await transport.agree('ai-1', 'sync')).toEqual({ kind: 'error', detail: '连不上服务器' })
  expect(await transport.withdraw()).toEqual({ kind: 'unsupported', detail: 'old' })
  expect(sent).toEqual([
    ['GET', '/account/ai-consent'],
    ['POST', '/account/ai-consent', { version: 'ai-1', surface: 'sync' }],
    ['POST', '/account/ai-consent/withdraw', {}],
  ])
})

// Blank names don't count, and from seven names on only six are listed before the closing words.
test.each([
  ['zh', [], '处理。Pemberlo'],
  ['zh', ['A', ' ', ' B '], '处理，例如 A、B。'],
  ['zh', [...'ABCDEFG'], '例如 A、B、C、D、E、F 等。'],
  ['en', [], 'processing. Pemberlo'],
  ['en', ['A'], 'for example A.'],
  ['en', ['A', 'B'], 'for example A and B.'],
  ['en', ['A', 'B', 'C'], 'for example A, B and C.'],
  ['en', [...'ABCDEFG'], 'for example A, B, C, D, E, F and others.'],
])('providers in %s: %j', (lang, names, part) => expect(aiConsentBody(lang, names)).toContain(part))

// The date is built from local parts, so the test holds in any time zone, even where 23:00 is
// already the next day in UTC.
test('a date is the phone’s own', () =>
  expect(localDateText(new Date(2026, 0, 5, 23).getTime())).toBe('2026-01-05'))
