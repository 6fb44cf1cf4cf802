/*
 * Tests the search for a position with a clock moved by hand and ports whose sources answer at set
 * times, so limits of many seconds pass without waiting. `phone` builds the parts, and each test
 * replaces the sources it needs. Several tests end by checking that the clock has no timer
 * pending, which shows that attempts clean up after themselves. The last table covers the
 * conversion of CSS colours.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { FreshPosition, NetworkPosition } from '#platform/plugins/geolocation.ts'
import { acquireLocation } from './acquireLocation.ts'
import { callNativeFix } from './callNativeFix.ts'
import { fixesDisagree, type LocationFix, readFix } from './LocationFix.ts'
import type { LocationPort } from './locationPort.ts'
import { toNativeColor } from './nativeAppearance.ts'

/**
 * A source that stays silent, so that only a time limit or a cancellation can end its attempt.
 */
const never = () => new Promise<never>(() => {})

/**
 * By default the permissions are granted, the platform is not Android and the one source never
 * answers.
 */
function phone() {
  const clock = new ManualClock()
  const at = (latitude: number, accuracy: number, ageMs = 0) => ({
    coords: { latitude, longitude: 121, accuracy },
    timestamp: clock.now() - ageMs,
  })
  // `more` is spread last, so a test can spoil single fields of an otherwise valid reading.
  const gps = (latitude: number, accuracy: number, more: object = {}) =>
    ({
      ...at(latitude, accuracy),
      source: 'gps',
      provider: 'gps',
      mocked: false,
      ageMs: 0,
      ...more,
    }) as FreshPosition
  const network = (latitude: number, accuracy: number, more: object = {}) =>
    ({
      ...gps(latitude, accuracy),
      source: 'amap',
      provider: 'amap',
      coordinateType: 'WGS84',
      locationType: 5,
      ...more,
    }) as NetworkPosition
  // The value is made when the time has come, not when the call is made, so its timestamp is that
  // of the arrival.
  const later = <T>(ms: number, value: () => T) =>
    new Promise<T>((resolve) => void clock.after(ms, () => resolve(value())))
  const port = {
    isAndroid: false,
    requestPermissions: async () => ({ location: 'granted', coarseLocation: 'granted' }),
    getCurrentPosition: never,
  } as LocationPort
  return { clock, at, gps, network, later, port }
}

test.each([
  ['1000 m is still taken, as approximate', [31, 121, 1000, 0], true],
  ['100 m is exact', [31, 121, 100, 0], false],
  ['more than 1000 m is refused', [31, 121, 1000.5, 0], undefined],
  ['a latitude of 91 is refused', [91, 121, 10, 0], undefined],
  ['a minute old is fresh', [31, 121, 10, 60_000], false],
  ['older is stale', [31, 121, 10, 60_001], undefined],
  ['5 s ahead is a clock that goes wrong a little', [31, 121, 10, -5000], false],
  ['more ahead is refused', [31, 121, 10, -5001], undefined],
  ['no accuracy is refused', [31, 121, Number.NaN, 0], undefined],
] as const)('%s', (_, [latitude, longitude, accuracy, age], isApproximate) => {
  // The present is fixed at 1e12, so an age of -5000 puts the timestamp five seconds ahead of it.
  const position = { coords: { latitude, longitude, accuracy }, timestamp: 1e12 - age }
  expect(readFix(position, 1e12)?.approximate).toBe(isApproximate)
})

test('readings more than 5 km apart disagree', () => {
  // The two accuracies add up to 1800 m, less than 5000, so the fixed distance decides and not
  // their sum.
  const fix = (lat: number) => ({ lat, lng: 121, accuracyM: 900, acquiredAt: 0, approximate: true })
  // Turns metres along a meridian into degrees with the same earth radius as the code under test:
  // 5001 m are about 0.045 degrees.
  const degrees = (metres: number) => (metres / 6_371_000) * (180 / Math.PI)
  expect(fixesDisagree(fix(31), fix(31 + degrees(4999)), 0)).toBe(false)
  expect(fixesDisagree(fix(31), fix(31 + degrees(5001)), 0)).toBe(true)
})

test('Android answers roughly at first, then better and better', async () => {
  const { clock, at, gps, network, later, port } = phone()
  Object.assign(port, {
    isAndroid: true,
    getCurrentPosition: () => later(100, () => at(31, 50)),
    getFreshNetworkPosition: () => later(2000, () => network(31.001, 40)),
    getFreshGpsPosition: () => later(5000, () => gps(31.002, 8)),
  })
  const acquired = acquireLocation({ port, clock })
  // Only the system's source has answered by now; the other two are still under way.
  await clock.advance(100)
  const rough = await acquired
  expect(rough).toMatchObject({ source: 'system', approximate: true })
  const refined = rough.refine!()
  // Brings the clock to 2100 ms, past the network's 2000 but short of the 5000 that GPS takes.
  await clock.advance(2000)
  const better = (await refined)!
  expect(better).toMatchObject({ source: 'amap', lat: 31.001 })
  const best = better.refine!()
  await clock.advance(5000)
  expect(await best).toMatchObject({ source: 'gps', lat: 31.002 })
  // GPS was the last precise source to settle, so there is nothing left to wait for.
  expect((await best)?.refine).toBeUndefined()
  expect(clock.pending).toBe(0)
})

test.each([
  ['a faked position', { mocked: true }],
  ['one without an age', { ageMs: undefined }],
  ['one that lay around too long', { ageMs: 60_001 }],
])('%s counts as none', async (_, more) => {
  const { clock, gps, port } = phone()
  Object.assign(port, { isAndroid: true, getFreshGpsPosition: async () => gps(31, 8, more) })
  // The rejection is caught at once, since it comes while the clock is being moved, before
  // anything awaits the result.
  const acquired = acquireLocation({ port, clock }).catch((error: Error) => error.message)
  // GPS settles without a fix, there is no network source, and the silent system source runs into
  // its limit of 6000 ms. With all attempts done, the error comes well within these 20 seconds.
  await clock.advance(20_000)
  expect(await acquired).toBe('location-unavailable')
})

test('two good sources that contradict each other give no answer', async () => {
  const { clock, gps, network, port } = phone()
  Object.assign(port, {
    isAndroid: true,
    getFreshGpsPosition: async () => gps(31, 8),
    // One degree of latitude is about 111 km, far beyond the 5 km allowed.
    getFreshNetworkPosition: async () => network(32, 8),
  })
  await expect(acquireLocation({ port, clock })).rejects.toThrow('location-inconsistent')
  // The system source never answered, so its timer is gone only because the contradiction canceled
  // every attempt.
  expect(clock.pending).toBe(0)
})

test('elsewhere a recent reading answers at once, and only a better one replaces it', async () => {
  const run = async (exactM: number) => {
    const { clock, at, later, port } = phone()
    // The rough request gets a reading of 50 m that is one second old; the exact one takes 3000
    // ms.
    port.getCurrentPosition = ({ enableHighAccuracy }) =>
      enableHighAccuracy ? later(3000, () => at(31.001, exactM)) : Promise.resolve(at(31, 50, 1000))
    // Resolves without the clock moving, which shows that the cached reading is not held back for
    // the exact one.
    const fix: LocationFix = await acquireLocation({ port, clock })
    const refined = fix.refine!()
    await clock.advance(3000)
    return [fix.lat, (await refined)?.lat]
  }
  expect(await run(10)).toEqual([31, 31.001])
  // At 80 m the new reading is rougher than the cached 50 m, which is still fresh after 3 seconds,
  // so there is no refinement.
  expect(await run(80)).toEqual([31, undefined])
})

test('a refusal is told as one, also when the browser asks only after the start', async () => {
  const { clock, port } = phone()
  // The first question finds the permission open and the later ones find it denied, as when the
  // user refuses during the reading.
  port.requestPermissions = vi
    .fn()
    .mockResolvedValueOnce({ location: 'prompt', coarseLocation: 'prompt' })
    .mockResolvedValue({ location: 'denied', coarseLocation: 'denied' })
  port.getCurrentPosition = () => Promise.reject(new Error('User denied Geolocation'))
  await expect(acquireLocation({ port, clock })).rejects.toThrow('location-permission-denied')
  // Now the denial is known from the start, so this call fails before any reading; the one above
  // learned it by asking again afterwards.
  await expect(acquireLocation({ port, clock })).rejects.toThrow('location-permission-denied')
})

test('who no longer wants it stops everything, on the phone too', async () => {
  const { clock, port } = phone()
  const abort = new AbortController()
  const plugin = { getCurrentPosition: vi.fn(never), cancel: vi.fn(async () => {}) }
  Object.assign(port, {
    isAndroid: true,
    getFreshGpsPosition: (request: never) => callNativeFix(plugin, request),
  })
  const acquired = acquireLocation({ port, clock, signal: abort.signal }).catch(
    (error: Error) => error.message,
  )
  // Lets the request reach the plug-in first. An abort before that would leave nothing to call off
  // there.
  await settled()
  abort.abort()
  expect(await acquired).toBe('location-canceled')
  // The id is made up anew for each call, so it is read from the recorded request; the
  // cancellation must name the same one.
  const [{ requestId }] = plugin.getCurrentPosition.mock.calls[0] as unknown as [{ requestId: string }]
  expect(plugin.cancel).toHaveBeenCalledExactlyOnceWith({ requestId })
  expect(clock.pending).toBe(0)
})

// The result puts the alpha pair first: `#AABBCCDD` becomes `#ddaabbcc`, and a colour without
// alpha gets `ff`. An alpha of 0.5 is 127.5 of 255, rounded to 128, which is `80`. Channels out of
// range, missing channels and colour names give undefined.
test.each([
  ['#abc', '#ffaabbcc'],
  ['#AABBCCDD', '#ddaabbcc'],
  ['rgba(255, 0, 0, 0.5)', '#80ff0000'],
  ['rgb(100% 0% 0% / 50%)', '#80ff0000'],
  ['rgb(256, 0, 0)', undefined],
  ['rgb(1, 2)', undefined],
  ['red', undefined],
])('the colour %s', (text, color) => expect(toNativeColor(text)).toBe(color))
