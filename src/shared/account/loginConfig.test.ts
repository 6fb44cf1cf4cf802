/*
 * Checks the path from a relay's reply to the buttons on the sign-in screen: parsing, then the
 * presentation, then the choice per platform. Most cases start from one full overseas reply and
 * change a single part, so a failure points at that part.
 */
import { describe, expect, test } from 'vitest'
import {
  defaultSignInConfig,
  overseasSignInMethods,
  parseSignInOptions,
  signInPresentation,
} from './loginConfig.ts'

const china = { iso: 'CN', dialCode: '+86' }
/**
 * Carries a country other than China and an extra name on the Chinese entry; neither may survive
 * parsing.
 */
const reply = {
  region: 'other',
  methods: { password: true, phone: true, google: true, apple: true },
  phoneCountries: [
    { iso: 'US', dialCode: '+1' },
    { ...china, name: '中国' },
  ],
  regionSource: 'dbip',
  dataVersion: '2026-10',
  presentation: 'overseas',
  consentVersion: '2026-10-21',
}

test('the options come out clean', () => {
  expect(parseSignInOptions({ ...reply, extra: 1 })).toStrictEqual({ ...reply, phoneCountries: [china] })
  // Phone sign-in is offered here but comes out false, because the list lacks China with +86. The
  // data version is one character over its limit of 128, and apple is dropped for not being a
  // boolean.
  expect(
    parseSignInOptions({
      region: 'unknown',
      methods: { password: true, phone: true, google: false, apple: 'yes' },
      phoneCountries: [{ iso: 'US', dialCode: '+1' }],
      regionSource: 'guess',
      dataVersion: 'v'.repeat(129),
      consentVersion: 'a b',
    }),
  ).toStrictEqual({
    region: 'unknown',
    methods: { password: true, phone: false, google: false },
    phoneCountries: [],
    regionSource: 'unknown',
  })
})

// Each change breaks a required part: a known region, password sign-in being true, or google being
// a boolean. The fallback must then be the shared default object itself, hence toBe.
test.each([
  { region: 'eu' },
  { methods: { password: false, phone: true, google: true } },
  { methods: { password: true, phone: true } },
  { methods: null },
])('a reply with %j counts as none', (change) =>
  expect(signInPresentation({ ...reply, ...change })).toBe(defaultSignInConfig),
)

describe('the screen', () => {
  test('shows everything where the relay says overseas', () => {
    const config = signInPresentation(reply)
    expect(config).toStrictEqual({
      ...reply,
      phoneCountries: [china],
      showAttribution: true,
      source: 'server',
    })
    expect(overseasSignInMethods(config, 'ios')).toEqual(['apple', 'google'])
    expect(overseasSignInMethods(config, 'android')).toEqual(['google'])
    // The methods are on in the config, yet the web is no platform for which buttons are returned.
    expect(overseasSignInMethods(config, 'web')).toEqual([])
  })

  // A presentation of undefined counts as not named, whereas null counts as named wrongly; both
  // fall back to the mainland.
  test.each([
    ['mainland', 'server'],
    [undefined, 'legacy'],
    [null, 'invalid'],
    ['moon', 'invalid'],
  ])('is that of the mainland for %j', (presentation, source) => {
    const config = signInPresentation({ ...reply, presentation })
    expect(config).toMatchObject({
      presentation: 'mainland',
      source,
      methods: { google: false, apple: false },
    })
    expect(overseasSignInMethods(config, 'android')).toEqual([])
  })

  test('never offers Google alone on iOS', () => {
    // Only apple is switched off, so iOS loses both buttons while Android keeps Google.
    const config = signInPresentation({ ...reply, methods: { ...reply.methods, apple: false } })
    expect(overseasSignInMethods(config, 'ios')).toEqual([])
    expect(overseasSignInMethods(config, 'android')).toEqual(['google'])
  })
})
