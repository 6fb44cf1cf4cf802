/*
 * Runs Clocking, and in places its PunchCard, against a small relay whose state the tests change
 * between requests. Time comes from a manual clock: advancing it runs the timers, while mocking
 * its now alone imitates a phone that has slept or whose clock is wrong. Tests wait for the first
 * overview before they punch, since a punch without one does nothing. What they check is the
 * outcome shown, the number of punches sent, and what is told to somebody who has left.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { announce } from '#ui/announce.ts'
import { useStore } from '#ui/useStore.ts'
import { testOffice } from '../../testOffice.ts'
import { Clocking } from './Clocking.ts'
import { PunchCard } from './PunchCard.tsx'

// The last test reads from this mock what a screen reader would hear.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

const path = '/app/oa/orgs/o1/attendance'
/**
 * One minute past nine in China, which is why the receipts below say 09:01.
 */
const nine = Date.parse('2026-05-04T09:01:00+08:00')

/**
 * No position is found, so a punch goes out without one.
 */
const place = async () => undefined
const schedule = { mode: 'fixed', workday: true, workStart: '09:00', workEnd: '18:00' }

/** A relay whose first punch of a day means coming, and each later one going. */
function setUp({
  answers = true,
  repeats = false,
  hasGeo = false,
  refusal = 0,
  fastMs = 0,
  orgs = [{ id: 'o1', name: '青桐设计' }],
} = {}) {
  const clock = new ManualClock(nine)
  // The handlers read this object at each request, so a change made here counts from the next one
  // on.
  const state = {
    day: '2026-05-04',
    punches: [] as number[],
    answers,
    overview: true,
    /** How long it takes until the line is known to be broken. */
    silence: Promise.resolve(),
  }
  const { ctl, organisation, count } = testOffice(
    {},
    {
      'GET /account/me': { username: 'me' },
      'GET /app/oa/orgs': { orgs },
      // The first punch is the coming and the last of the others the leaving: [a, b, c] gives in
      // a, out c, and next stays out. With overview off, the answer is a 503.
      [`GET ${path}`]: () => {
        const [first, ...later] = state.punches.map((at) => ({ at, status: 'ok', method: 'ip' }))
        const next = { kind: first ? 'out' : 'in' }
        const me = { day: state.day, next, schedule }
        return state.overview ? { config: { hasGeo }, today: { in: first, out: later.at(-1) }, me } : 503
      },
      // A refusal comes before anything is recorded. Otherwise the punch is stored first, so an
      // answer that gets lost still leaves it in the list.
      [`POST ${path}/punch`]: async () => {
        if (refusal) return refusal
        // The relay's clock runs behind the phone's by fastMs: with 720,000 it records 08:49 for a
        // tap at 09:01.
        const at = clock.now() - fastMs
        state.punches.push(at, ...(repeats ? [at + 400] : []))
        if (!state.answers) {
          // The overview breaks together with the answer, so Clocking's own reload after the punch
          // can't settle the matter before the test allows it.
          state.overview = false
          await state.silence
          throw new TypeError('lost')
        }
        // With repeats the list already holds two punches here, so the very first tap is answered
        // as a leaving.
        return { kind: state.punches.length > 1 ? 'out' : 'in', at: clock.now(), status: 'ok' }
      },
    },
  )
  const whereabouts = vi.fn(place)
  const sayElsewhere = vi.fn(() => () => {})
  const remind = vi.fn()
  const clocking = new Clocking(organisation, { clock, place: whereabouts, remind, sayElsewhere })
  // The empty listener keeps polling and timers going until leave is called.
  const leave = clocking.subscribe(() => {})
  const loaded = () =>
    vi.waitFor(() => expect(clocking.snapshot()).toMatchObject({ isLoading: false, error: '' }))
  return { clock, clocking, count, ctl, leave, loaded, remind, sayElsewhere, state, whereabouts }
}

test.each(['reload', 'punch'] as const)(
  'an answer that got lost is looked for, and never makes a second punch of the first: %s',
  async (look) => {
    const { clocking, leave, loaded, state } = setUp({ answers: false })
    await loaded()
    // The first call sets isPunching before it waits for anything, so the second returns at once.
    await Promise.all([clocking.punch(), clocking.punch()])
    // Nobody knows yet what became of it.
    expect(clocking.snapshot()).toMatchObject({ isPunching: false, outcome: undefined })
    expect(clocking.snapshot().error).not.toBe('')
    // The reload inside this punch still fails, so nothing is sent, and the first punch stays the
    // one in doubt.
    await clocking.punch()
    expect(state.punches).toHaveLength(1)

    state.overview = true
    // Both ways load an overview that shows the first punch. By punch, the next kind has turned
    // from in to out, which is no longer what was read, so nothing more is sent.
    await clocking[look]()
    expect(state.punches).toHaveLength(1)
    expect(clocking.snapshot()).toMatchObject({
      overview: { me: { next: { kind: 'out' } } },
      outcome: { text: '上班打卡成功 · 2026-05-04 · 09:01', isError: false },
    })
    leave()
  },
)

// The relay holds 09:01:00.0 and 09:01:00.4, as in and out. Both are new compared with the
// overview before the tap, so the receipt is for coming, with a remark that a later leaving
// replaces the repeated one.
test.each([true, false])(
  'a punch that the browser has sent twice is no leaving, answered or not: %s',
  async (answers) => {
    const { clocking, leave, loaded, state } = setUp({ answers, repeats: true })
    await loaded()
    await clocking.punch()
    state.overview = true
    await clocking.reload()
    const text = '上班打卡成功 · 2026-05-04 · 09:01 · 再次下班打卡将以最后一次为准'
    expect(clocking.snapshot().outcome).toEqual({ text, isError: false })
    leave()
  },
)

const notDone = { text: '操作未成功，请重试', isError: true }

test.each([
  ['once the line is back', '2026-05-04'],
  ['on the next day too', '2026-05-05'],
])('a punch that never left is said to have failed, %s', async (_, day) => {
  const { clocking, count, leave, loaded, state } = setUp()
  await loaded()
  // The reload that precedes each punch fails, so the tap ends there without a request.
  state.overview = false
  await clocking.punch()
  expect(clocking.snapshot()).toMatchObject({ error: 'HTTP 503', isPunching: false, outcome: undefined })
  Object.assign(state, { day, overview: true })
  await clocking.reload()
  expect(clocking.snapshot()).toMatchObject({ error: '', outcome: notDone })
  expect(count(`POST ${path}/punch`)).toBe(0)
  // Made on a computer, it is there.
  state.punches.push(nine)
  // A failure that is still shown is dropped once an overview brings a punch that the one before
  // lacked.
  await clocking.reload()
  expect(clocking.snapshot().outcome).toBeUndefined()
  leave()
})

test('a punch that is made on a computer shows while the page is open', async () => {
  const { clock, clocking, leave, loaded, state } = setUp()
  await loaded()
  state.punches.push(nine)
  // One minute is the polling interval.
  await clock.advance(60_000)
  await vi.waitFor(() => expect(clocking.snapshot().overview?.me?.next?.kind).toBe('out'))
  leave()
})

test('whoever taps what another phone has recorded a moment ago hears that it is done', async () => {
  const { clocking, count, leave, loaded, state } = setUp()
  await loaded()
  state.punches.push(nine)
  // The reload finds the coming that this tap was meant to make, on the same day, so the receipt
  // of the other phone's punch is shown in place of a failure.
  await clocking.punch()
  const text = '上班打卡成功 · 2026-05-04 · 09:01'
  expect(clocking.snapshot().outcome).toEqual({ text, isError: false })
  expect(count(`POST ${path}/punch`)).toBe(0)
  leave()
})

test('leaving right after coming is asked about, though the phone’s clock is fast', async () => {
  // By the relay's time alone, coming at 08:49 would be twelve minutes ago and past the ten-minute
  // limit. Clocking also keeps the phone's own time of the tap, and the later of the two counts.
  const { clock, clocking, leave, loaded } = setUp({ fastMs: 720_000 })
  await loaded()
  await clocking.punch()
  expect(clocking.isHasty()).toBe(true)
  // Exactly ten minutes is no longer hasty, as the comparison is strict.
  await clock.advance(600_000)
  expect(clocking.isHasty()).toBe(false)
  leave()
})

test('a new working day comes by itself, and no punch means something else than its button says', async () => {
  const { clock, clocking, count, leave, loaded, state } = setUp()
  await loaded()
  await clocking.punch()
  expect(clocking.snapshot().overview?.me?.next?.kind).toBe('out')
  expect(clocking.isHasty()).toBe(true)
  await clock.advance(600_000)
  expect(clocking.isHasty()).toBe(false)
  Object.assign(state, { day: '2026-05-05', punches: [] })
  // The phone has slept: not a single timer has run.
  const slept = vi.spyOn(clock, 'now').mockReturnValue(nine + 24 * 3_600_000)
  // The button said leaving for 4 May, but the reload brings 5 May with coming next, so the count
  // stays at the one punch of the morning before.
  await clocking.punch()
  expect(count(`POST ${path}/punch`)).toBe(1)
  await loaded()
  await vi.waitFor(() => expect(clocking.snapshot().overview?.me).toMatchObject({ day: '2026-05-05' }))
  expect(clocking.snapshot().outcome).toEqual(notDone)
  slept.mockRestore()

  Object.assign(state, { day: '2026-05-06' })
  await clock.advance(60_000)
  await vi.waitFor(() => expect(clocking.snapshot().overview?.me?.day).toBe('2026-05-06'))
  leave()
})

test('the day before has no button, and its receipt goes with it', async () => {
  const { clock, clocking, leave, loaded, state } = setUp()
  await loaded()
  await clocking.punch()
  await render(<OwnDay clocking={clocking} />)
  const button = page.getByRole('button', { name: /班打卡$/ })
  await expect.element(button).toHaveTextContent('下班打卡')
  // The relay still names the old day: a phone's clock may be fast.
  const slept = vi.spyOn(clock, 'now').mockReturnValue(nine + 24 * 3_600_000)
  state.overview = false
  // Focus makes the page renew itself. The overview was loaded on the phone's 4 May and it is 5
  // May now, so it counts as past, and the failing reload can't replace it.
  window.dispatchEvent(new Event('focus'))
  await expect.element(button).not.toBeInTheDocument()
  state.overview = true
  // A successful load counts as current by the phone's day, even though the relay goes on naming 4
  // May. Comparing with the relay's day would hide the button for as long as the two clocks
  // differ.
  await clocking.reload()
  await expect.element(button).toBeVisible()
  Object.assign(state, { day: '2026-05-05', punches: [] })
  await clock.advance(60_000)
  await expect.element(button).toHaveTextContent('上班打卡')
  expect(clocking.snapshot().outcome).toBeUndefined()
  slept.mockRestore()
  leave()
})

test('yesterday’s button for leaving doesn’t end a day that was begun elsewhere', async () => {
  const { clock, clocking, count, leave, loaded, state } = setUp()
  await loaded()
  await clocking.punch()
  const morning = nine + 24 * 3_600_000
  const slept = vi.spyOn(clock, 'now').mockReturnValue(morning)
  // The new day has begun at 09:00, so the next kind is out, just as the user has read. Only the
  // day tells the two leavings apart.
  Object.assign(state, { day: '2026-05-05', punches: [morning - 60_000] })
  await clocking.punch()
  expect(clocking.snapshot().outcome).toEqual(notDone)
  expect(count(`POST ${path}/punch`)).toBe(1)
  slept.mockRestore()
  leave()
})

test('a punch doesn’t leave when the phone wakes up, hours after the tap', async () => {
  const { clock, clocking, count, leave, loaded, whereabouts } = setUp({ hasGeo: true })
  await loaded()
  const slept = vi.spyOn(clock, 'now')
  // Finding the place seems to take three hours, far beyond the thirty seconds allowed after a
  // tap. It holds for one call only, so the second punch goes through; hasGeo is needed for the
  // place to be asked at all.
  whereabouts.mockImplementationOnce(async () => void slept.mockReturnValue(nine + 3 * 3_600_000))
  await clocking.punch()
  expect(clocking.snapshot()).toMatchObject({ isPunching: false, outcome: notDone })
  expect(count(`POST ${path}/punch`)).toBe(0)
  await clocking.punch()
  expect(count(`POST ${path}/punch`)).toBe(1)
  slept.mockRestore()
  leave()
})

test('nobody is reminded by what held the day before', async () => {
  const { clock, leave, loaded, remind, state } = setUp()
  await loaded()
  expect(remind).toHaveBeenCalledTimes(1)
  const slept = vi.spyOn(clock, 'now').mockReturnValue(nine + 24 * 3_600_000)
  state.overview = false
  // Five minutes run the reminder's timer, but the overview is from the phone's day before and its
  // reloads fail, so nothing is due.
  await clock.advance(300_000)
  expect(remind).toHaveBeenCalledTimes(1)
  slept.mockRestore()
  leave()
})

test.each([
  ['after', false],
  ['before', true],
])(
  'a punch without an answer isn’t judged by the next day, which came %s the line broke',
  async (_, isFirst) => {
    const { clocking, leave, loaded, state } = setUp({ answers: false })
    await loaded()
    const { reply, give } = heldReply<void>()
    // The held reply keeps the punch waiting while the next day's overview loads. Clocking noted
    // the working day before sending, so the lost punch is still named after 4 May.
    if (isFirst) state.silence = reply
    const punched = clocking.punch()
    await (isFirst ? vi.waitFor(() => expect(state.punches).toHaveLength(1)) : punched)
    Object.assign(state, { day: '2026-05-05', punches: [], overview: true })
    await clocking.reload()
    give()
    await punched
    const text = '上班打卡 · 2026-05-04 · 结果未确认'
    expect(clocking.snapshot().outcome).toEqual({ text, isError: true })
    leave()
  },
)

test.each([
  ['was refused', { refusal: 403 }, '考勤打卡: HTTP 403'],
  ['has no answer', { answers: false }, '考勤打卡: 上班打卡 · 2026-05-04 · 结果未确认'],
  ['was made', {}, undefined],
])('whoever has left the page hears of it only if the punch is in doubt: it %s', async (_, relay, told) => {
  const { clocking, leave, loaded, sayElsewhere } = setUp(relay)
  await loaded()
  const punched = clocking.punch()
  // Leaving during a punch tells nothing yet; the punch itself does so when it ends and finds
  // nobody listening.
  leave()
  await punched
  expect(sayElsewhere.mock.calls).toEqual(told ? [[told, 4000]] : [])
})

test.each([
  ['never left', { overview: false }, '操作未成功，请重试'],
  ['has no answer', { answers: false }, '上班打卡 · 2026-05-04 · 结果未确认'],
])('whoever leaves without knowing what became of a punch is told once: it %s', async (_, trouble, text) => {
  const { clocking, leave, loaded, sayElsewhere, state } = setUp()
  await loaded()
  Object.assign(state, trouble)
  await clocking.punch()
  expect(sayElsewhere).not.toHaveBeenCalled()
  leave()
  expect(sayElsewhere.mock.calls).toEqual([[`考勤打卡: ${text}`, 4000]])
  // Coming and going once more stays silent: a punch in doubt is marked as told, and one that was
  // never sent is forgotten.
  clocking.subscribe(() => {})()
  expect(sayElsewhere).toHaveBeenCalledTimes(1)
})

test('whoever comes back isn’t told again that nothing was sent, and the next person never', async () => {
  const { clocking, ctl, leave, loaded, sayElsewhere, state } = setUp()
  await loaded()
  state.overview = false
  const punched = clocking.punch()
  leave()
  await punched
  expect(sayElsewhere).toHaveBeenCalledTimes(1)
  state.overview = true
  const leaveAgain = clocking.subscribe(() => {})
  await loaded()
  expect(clocking.snapshot().outcome).toBeUndefined()

  state.overview = false
  const lastPunch = clocking.punch()
  leaveAgain()
  await clocking.reload()
  // Another person is signed in before the last punch ends, so its failure isn't told to them.
  Object.assign(ctl, { username: 'lin' })
  await lastPunch
  expect(sayElsewhere).toHaveBeenCalledTimes(1)
})

/**
 * Draws the card from the live snapshot, so a new day or a lost button shows as it would on the
 * page.
 */
function OwnDay({ clocking }: { clocking: Clocking }) {
  const { overview } = useStore(clocking)
  return overview && <PunchCard clocking={clocking} overview={overview} onMakeUp={() => {}} />
}

test('whoever is asked about leaving so soon doesn’t begin the next day with the answer', async () => {
  const { clocking, leave, loaded, state } = setUp()
  await loaded()
  await clocking.punch()
  await render(<OwnDay clocking={clocking} />)
  await page.getByRole('button', { name: '下班打卡' }).click()
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  Object.assign(state, { day: '2026-05-05', punches: [] })
  // The question belongs to the leaving of 4 May. Once the new day is loaded it has to go, or a
  // yes would be taken as coming.
  await clocking.reload()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  leave()
})

test.each([
  ['at which of several organisations', ['青桐设计', '云杉连锁'], '\n青桐设计'],
  ['nothing more with a single one', ['青桐设计'], ''],
])('whoever has clocked in hears %s', async (_, names, where) => {
  const orgs = names.map((name, at) => ({ id: `o${at + 1}`, name }))
  const { clocking, ctl, leave, loaded } = setUp({ orgs })
  await loaded()
  // The receipt names the organisation only if there are several, so the list has to be loaded
  // before the tap.
  await expect.poll(() => oaOrgStoreFor(ctl).snapshot().loaded).toBe(true)
  await render(<OwnDay clocking={clocking} />)
  await page.getByRole('button', { name: '上班打卡' }).click()
  const heard = () => vi.mocked(announce).mock.lastCall
  await expect.poll(heard).toEqual([`上班打卡成功 · 09:01${where}`])
  leave()
})
