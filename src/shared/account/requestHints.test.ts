/*
 * Checks which device hints reach the request header. An invalid hint is left out without
 * affecting the others, and with none left there is no header at all.
 */
import { expect, test } from 'vitest'
import { collectHints, requestHintsHeader } from './requestHints.ts'

const value = (hints: Parameters<typeof requestHintsHeader>[0]) => requestHintsHeader(hints)['x-tovra-hints']

test('hints stand in a fixed order', () =>
  expect(value({ bid: 'org.example.app', pf: 'ios', sf: 'CHN', tz: 'Asia/Shanghai' })).toBe(
    'tz=Asia/Shanghai; sf=CHN; pf=ios; bid=org.example.app',
  ))

// The last zone is exactly 64 characters long, the most allowed.
test.each(['UTC', 'America/Argentina/Buenos_Aires', 'Etc/GMT+8', `A/${'b'.repeat(62)}`])(
  '%s goes along',
  (tz) => expect(value({ tz })).toBe(`tz=${tz}`),
)

test.each([
  { tz: 'GMT+8' },
  { tz: 'a/b/c/d' },
  { tz: `A/${'b'.repeat(63)}` },
  { tz: 'UTC; sf=CHN' },
  { sf: 'chn' },
  { sf: 'CN' },
  { sf: 'CHNA' },
  { pf: 'iOS' },
  undefined,
  null,
])('%j makes no header', (hints) => expect(requestHintsHeader(hints)).toEqual({}))

// A bundle id needs the ios platform, a dot, no underscore and at most 100 characters; the last
// one has 101.
test.each([
  { pf: 'android', bid: 'org.example.app' },
  { pf: 'ios', bid: 'app' },
  { pf: 'ios', bid: 'org.my_app' },
  { pf: 'ios', bid: `org.${'a'.repeat(97)}` },
])('the bundle id of %j stays at home', (hints) => expect(value(hints)).toBe(`pf=${hints.pf}`))

test('what is known of the device', () => {
  // The time zone depends on the machine, so it is compared apart. The lowercase storefront is
  // dropped rather than converted.
  const { tz, ...rest } = collectHints('web', 'chn')
  expect(rest).toEqual({ pf: 'web' })
  expect(tz).toBe(Intl.DateTimeFormat().resolvedOptions().timeZone)
})
