/*
 * Drives a `PlacePicker` without its page and checks what it shows, keeps and sends. `open` gives
 * it a clock that is turned by hand, invented answers about places and an `acquire` of the test's
 * own. Where order matters, a test takes the `resolve` or `reject` out of a promise and calls it
 * later, so it decides which answer comes first. `settled` lets waiting promises go on before the
 * snapshot is read.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { LocationFix } from '../fix/LocationFix.ts'
import { type GeoPlace, validPlaces } from './geoPlaces.ts'
import { canPick, PlacePicker, placesOf } from './PlacePicker.ts'

/**
 * Stamped with the time of a clock nobody has turned, so a fix ages as a test advances its own.
 * Without `refine` the key is absent.
 */
const fix = (lat: number, refine?: LocationFix['refine']): LocationFix => ({
  lat,
  lng: 121,
  accuracyM: 10,
  acquiredAt: new ManualClock().now(),
  approximate: false,
  ...(refine && { refine }),
})
const place = (name: string): GeoPlace => ({ name, address: '', lat: 31.5, lng: 121.5, distance: 80 })
/**
 * Gives a function, so the rejection arises only once it is called and never lies around
 * unhandled.
 */
const failing = (code: string) => () => Promise.reject(new Error(code))

/**
 * Permission counts as missing until a test changes `isAllowed`.
 */
function open(acquire: () => Promise<LocationFix>) {
  const clock = new ManualClock()
  const geo = {
    describe: vi.fn(async () => ({ address: '中山路 1 号', places: [place('书店'), place('公园')] })),
    search: vi.fn(async (_: object, text: string) => [place(`${text}一`), place(`${text}二`)]),
    map: vi.fn(async () => 'map-1'),
  }
  const isAllowed = vi.fn(async () => false)
  const picker = new PlacePicker({ clock, geo, acquire: vi.fn(acquire), isAllowed })
  return { clock, geo, isAllowed, picker, names: () => placesOf(picker.snapshot()).map(({ name }) => name) }
}

/**
 * Writes and applies the text as the search field does, then turns the clock 400 ms for whatever
 * waits on it.
 */
const search = async ({ picker, clock }: Pick<ReturnType<typeof open>, 'picker' | 'clock'>, text: string) => {
  picker.write(text)
  picker.searchFor(text)
  await clock.advance(400)
}

test('the own position is sent with its address and a map', async () => {
  const { picker } = open(async () => fix(31))
  await picker.locate()
  await settled()
  expect(await picker.pick('我的位置', true)).toEqual({
    lat: 31,
    lng: 121,
    name: '我的位置',
    address: '中山路 1 号',
    thumb: 'map-1',
  })
})

test('a better reading moves nothing that the user has touched', async () => {
  let improve = (_: LocationFix) => {}
  // Refining hangs until `improve` is called, so the user's tap below comes before the better
  // reading.
  const better = () => new Promise<LocationFix>((resolve) => (improve = resolve))
  const { picker } = open(async () => fix(31, better))
  void picker.locate()
  await settled()
  const [, park] = placesOf(picker.snapshot())
  picker.select(park)
  improve(fix(31.2))
  await settled()
  expect(picker.snapshot()).toMatchObject({ reading: { lat: 31 }, selected: park, isRefining: false })
  // The place has an empty address, which has to be left out instead of being sent as an empty
  // text.
  expect(await picker.pick('', false)).toEqual({ lat: 31.5, lng: 121.5, name: '公园' })
})

test('a search shows what it finds, and without words what is around', async () => {
  const all = open(async () => fix(31))
  const { picker, names, geo } = all
  await picker.locate()
  await search(all, '茶')
  // The first place found is ticked without a tap.
  expect([names(), picker.snapshot().selected?.name]).toEqual([['茶一', '茶二'], '茶一'])
  // A space at the end doesn't make it another search, so the relay isn't asked twice.
  await search(all, '茶 ')
  expect(geo.search).toHaveBeenCalledOnce()
  await search(all, '')
  // Clearing the text also drops the tick from what was found, which leaves the own position
  // chosen.
  expect([names(), picker.snapshot().selected]).toEqual([['书店', '公园'], undefined])
})

test('without a position there is nothing to find or to send', async () => {
  const all = open(failing('location-permission-denied'))
  const { picker, geo, names } = all
  await picker.locate()
  await search(all, '茶')
  expect(picker.snapshot().failure).toBe('location-permission-denied')
  expect([names(), canPick(picker.snapshot())]).toEqual([[], false])
  expect(geo.search).not.toHaveBeenCalled()
})

test('whoever comes back from allowing it is found at once, and before that nobody is asked again', async () => {
  // Only the first call is refused; the later ones find the phone.
  const acquire = vi.fn(async () => fix(31)).mockImplementationOnce(failing('location-permission-denied'))
  const { isAllowed, picker } = open(acquire)
  await picker.locate()
  await picker.renew()
  // Still once: `renew` saw that permission is missing and didn't ask.
  expect(acquire).toHaveBeenCalledOnce()
  isAllowed.mockResolvedValue(true)
  await picker.renew()
  await settled()
  expect(canPick(picker.snapshot())).toBe(true)
})

test('a position that turns out wrong is not sent until it is found anew', async () => {
  // The first reading arrives, but its refining fails at once, which takes it back.
  const { picker, geo } = open(async () => fix(31, failing('location-inconsistent')))
  await picker.locate()
  await settled()
  expect(await picker.pick('', true)).toBeUndefined()
  expect(geo.map).not.toHaveBeenCalled()
})

test('a place that was found is not sent either once the position turns out wrong', async () => {
  let fail = (_: Error) => {}
  const better = () => new Promise<never>((_, reject) => (fail = reject))
  const all = open(async () => fix(31, better))
  const { picker } = all
  void picker.locate()
  await search(all, '茶')
  // Until refining fails the reading counts, so the place could be sent at this point.
  expect(canPick(picker.snapshot())).toBe(true)
  fail(new Error('location-inconsistent'))
  await settled()
  expect(await picker.pick('', false)).toBeUndefined()
})

test('of two addresses the one of the newest position counts, and a new look forgets what was chosen', async () => {
  let improve = (_: LocationFix) => {}
  const better = () => new Promise<LocationFix>((resolve) => (improve = resolve))
  const { geo, picker } = open(async () => fix(31, better))
  // Holds the answers in the order they were asked for: 0 for latitude 31, 1 for 31.2 and 2 for
  // the look that starts further down.
  const answers: ((address: string) => void)[] = []
  geo.describe.mockImplementation(
    () => new Promise((resolve) => answers.push((address) => resolve({ address, places: [place(address)] }))),
  )
  void picker.locate()
  await settled()
  improve(fix(31.2))
  await settled()
  // The newer question is answered first, so the older answer comes late and must not replace it.
  answers[1]!('新街')
  answers[0]!('老街')
  await settled()
  expect(picker.snapshot().address).toBe('新街')

  picker.select(placesOf(picker.snapshot())[0])
  void picker.locate()
  await settled()
  answers[2]!('新街')
  await settled()
  // The name given to `pick` comes back, not that of the place chosen before, so the new look has
  // cleared the choice.
  expect((await picker.pick('我的位置', false))?.name).toBe('我的位置')
})

test.each([
  ['after a cancel nothing is sent, though the map still comes', ['stopAcquisition', 'leave'], undefined],
  ['whoever goes back sends the place without its map', ['leave'], { lat: 31, name: '我的位置' }],
  ['a map that is late stays behind', [], { lat: 31, name: '我的位置' }],
] as const)('%s', async (_, steps, sent) => {
  const { clock, geo, picker } = open(async () => fix(31))
  await picker.locate()
  let draw = (_: string) => {}
  geo.map.mockReturnValue(new Promise((resolve) => (draw = resolve)))
  const picked = picker.pick('我的位置', true)
  // `pick` is under way and waits for the map, so the steps hit it midway. The page cancels in
  // this same order, first `stopAcquisition` and then `leave`.
  for (const step of steps) picker[step]()
  // Without a step only time can end the wait; after two seconds the place goes without its map.
  if (!steps.length) await clock.advance(2000)
  const place = await picked
  // Drawn only after `pick` has answered, so the map can't be in the place any more.
  draw('map-1')
  expect(place?.thumb).toBeUndefined()
  if (sent) expect(place).toMatchObject(sent)
  else expect(place).toBeUndefined()
})

const minutes = 60_000

test('after a while elsewhere the position is found anew, and what was typed and chosen stays', async () => {
  let lat = 31
  // Stamped by the picker's own clock; with the fixed time of `fix`, the second reading would be
  // eleven minutes old on arrival.
  const opened: ReturnType<typeof open> = open(async () => ({
    ...fix(lat),
    acquiredAt: opened.clock.now(),
  }))
  const { clock, names, picker } = opened
  await picker.locate()
  await search(opened, '茶')
  const [, chosen] = placesOf(picker.snapshot())
  picker.select(chosen)
  lat = 32
  await clock.advance(minutes)
  await picker.renew()
  // A minute is too short for a new look, so the old latitude stays.
  expect(picker.snapshot().reading?.lat).toBe(31)
  // With the minute before, the reading is now over eleven minutes old, which is enough.
  await clock.advance(10 * minutes)
  await picker.renew()
  await settled()
  expect(picker.snapshot()).toMatchObject({ reading: { lat: 32 }, search: '茶', selected: chosen })
  // The chosen place has moved to the top and is listed once.
  expect(names()).toEqual(['茶二', '茶一'])
})

test.each([
  ['where one is now', async () => fix(32), { lat: 32, address: '新街' }, undefined],
  [
    'nothing while nobody knows where that is',
    failing('location-unavailable'),
    undefined,
    'location-unavailable',
  ],
])(
  'a position that has stood there for hours sends %s, also for whoever has left',
  async (_, later, sent, failure) => {
    // The first look finds latitude 31; the one that `pick` makes two hours later gets `later`.
    const acquire = vi.fn<() => Promise<LocationFix>>(later).mockResolvedValueOnce(fix(31))
    const { clock, geo, picker } = open(acquire)
    await picker.locate()
    await clock.advance(120 * minutes)
    geo.describe.mockResolvedValue({ address: '新街', places: [] })
    const picked = picker.pick('我的位置', true)
    // Leaves while `pick` is still at work; that must end neither the new look nor the sending.
    picker.leave()
    const place = await picked
    if (sent) expect(place).toMatchObject(sent)
    else expect(place).toBeUndefined()
    expect(picker.snapshot().failure).toBe(failure)
  },
)

test('a place that was chosen can be sent though nobody can tell any more where the phone is', async () => {
  // Only the first look succeeds, so the `renew` further down fails.
  const acquire = vi
    .fn<() => Promise<LocationFix>>(failing('location-unavailable'))
    .mockResolvedValueOnce(fix(31))
  const opened = open(acquire)
  const { clock, picker } = opened
  await picker.locate()
  await search(opened, '茶')
  const [, chosen] = placesOf(picker.snapshot())
  picker.select(chosen)
  await clock.advance(120 * minutes)
  await picker.renew()
  expect(acquire).toHaveBeenCalledTimes(2)
  expect(await picker.pick('我的位置', false)).toMatchObject({ name: chosen!.name })
  // Still two: a chosen place has coordinates of its own, so sending it needs no new look.
  expect(acquire).toHaveBeenCalledTimes(2)
})

test('a broken place from the relay takes no other with it', () => {
  const good = place('书店')
  // `null`, a latitude as text and a longitude of 200 each cost the whole entry, while a distance
  // of -1 costs only the distance.
  expect(
    validPlaces([null, { ...good, lat: '31' }, { ...good, lng: 200 }, { ...good, distance: -1 }]),
  ).toEqual([{ name: '书店', address: '', lat: 31.5, lng: 121.5 }])
  expect(validPlaces('none')).toEqual([])
})

test('places that were searched for come too late once something else is, and leave the tick where it was put meanwhile', async () => {
  const opened = open(async () => fix(31))
  const { picker, geo, clock, names } = opened
  await picker.locate()
  let find = (_: GeoPlace[]) => {}
  geo.search.mockReturnValueOnce(new Promise((resolve) => (find = resolve)))
  // This search hangs while the next one is answered at once, so its result comes after a newer
  // one.
  await search(opened, '茶')
  await search(opened, '书')
  find([place('茶一')])
  await settled()
  expect(names()).toEqual(['书一', '书二'])
  geo.search.mockReturnValueOnce(new Promise((resolve) => (find = resolve)))
  await search(opened, '茶')
  // The list still shows what 书 found, so the second place, 书二, is tapped before 茶 is answered.
  const [, tapped] = placesOf(picker.snapshot())
  picker.select(tapped)
  find([place('茶一'), place('书二')])
  await settled()
  // The late answer brings 书二 again as another object. The tapped one stays, at the top and only
  // once, and the tick doesn't jump to the first place found.
  expect([names(), picker.snapshot().selected]).toEqual([['书二', '茶一'], tapped])
  geo.search.mockReturnValueOnce(new Promise((resolve) => (find = resolve)))
  await search(opened, '茶')
  // Emptying the field overtakes the hanging search, whose answer must not push out the places
  // around.
  await search(opened, '')
  find([place('茶一')])
  await clock.advance(0)
  expect(names()).toEqual(['书店', '公园'])
})
