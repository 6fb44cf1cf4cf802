/*
 * Checks which points count as mainland China, how they are shifted and which map links follow
 * from that. `apps` and `link` cut the answer of `mapLinksFor` down to the order of the apps and
 * to a single address.
 */
import { expect, test } from 'vitest'
import { inMainlandChina, toGcj02 } from './chinaOffset.ts'
import { mapLinksFor } from './mapLinks.ts'

const shanghai = { lat: 31.2304, lng: 121.4737, name: '人民广场' }
const apps = (place: { lat: number; lng: number }, platform: 'ios' | 'android' | 'web') =>
  mapLinksFor(place, platform, '位置').map(({ app }) => app)
const link = (app: string, place: Parameters<typeof mapLinksFor>[0], platform: 'android' | 'ios' = 'ios') =>
  mapLinksFor(place, platform, '位置').find((link) => link.app === app)?.url

// Taipei and Hanoi lie in boxes that are taken in and stay out only through the excluded ones;
// Tokyo lies in none.
test.each([
  ['Shanghai', 31.2304, 121.4737, true],
  ['Urumqi', 43.8256, 87.6168, true],
  ['Taipei', 25.033, 121.5654, false],
  ['Hanoi', 21.0278, 105.8342, false],
  ['Tokyo', 35.6762, 139.6503, false],
])('%s', (_, lat, lng, isInside) => expect(inMainlandChina(lat, lng)).toBe(isInside))

test('a point is shifted as Chinese maps shift it, and elsewhere stays', () => {
  // The shift is about 0.0014° north and 0.0062° east here; four digits allow an error of
  // 0.00005°.
  const shifted = toGcj02(39.908823, 116.39747)
  expect(shifted.lat).toBeCloseTo(39.910226, 4)
  expect(shifted.lng).toBeCloseTo(116.403713, 4)
  expect(toGcj02(35.6762, 139.6503)).toEqual({ lat: 35.6762, lng: 139.6503 })
})

test('the maps that are likely to be there come first', () => {
  expect(apps(shanghai, 'ios')).toEqual(['amap', 'baidu', 'apple'])
  expect(apps(shanghai, 'web')).toEqual(['amap', 'baidu'])
  const tokyo = { lat: 35.6762, lng: 139.6503 }
  expect(apps(tokyo, 'android')).toEqual(['system', 'google', 'amap', 'baidu'])
  expect(apps(tokyo, 'web')).toEqual(['apple', 'google', 'amap', 'baidu'])
})

test('only Amap gets the shifted point, its longitude first', () => {
  // The shift is about 0.0019° south, well beyond the 0.0005° allowed, so an unshifted point would
  // fail.
  const [lng, lat] = new URL(link('amap', shanghai)!).searchParams.get('position')!.split(',').map(Number)
  expect(lng).toBeCloseTo(121.4782, 3)
  expect(lat).toBeCloseTo(31.2285, 3)
  const baidu = new URL(link('baidu', shanghai)!).searchParams
  expect(baidu.get('location')).toBe('31.230400,121.473700')
  expect(baidu.has('content')).toBe(false)
})

test('a name from outside breaks no address', () => {
  const place = { lat: 35.6762, lng: 139.6503, name: '塔(东)\ud83d' }
  expect(link('system', place, 'android')).toBe(
    `geo:35.676200,139.650300?q=35.676200,139.650300(${encodeURIComponent('塔')}%28${encodeURIComponent('东')}%29%EF%BF%BD)`,
  )
  expect(new URL(link('apple', place)!).searchParams.get('q')).toBe('塔(东)\ufffd')
})
