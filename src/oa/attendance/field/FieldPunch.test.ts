/*
 * Drives field punches through lost answers, restarts, nights and refusals, and checks what is
 * sent, what stays on the phone and when ordinary punches are locked. `setUp` builds one phone: a
 * stubbed `fetch` takes punch answers from a queue, while clock, key-value store and photo store
 * are passed in, so a second `setUp` with the same store acts as a restart. Days pass by advancing
 * the manual clock; a `focus` event or a status change then makes the open page look again. The
 * last case covers the loading of site photos instead.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { testOffice } from '../../testOffice.ts'
import { FieldPunch, locksPunches } from './FieldPunch.ts'
import { forgetFieldPunches } from './pendingFieldPunch.ts'
import { SitePhotos } from './SitePhotos.ts'
import type { UnsentFieldPunch } from './unsentFieldPunch.ts'

/**
 * With a single trip `tripOf` takes it unasked, so no test has to call `chooseTrip`.
 */
const eligibility = {
  eligible: true,
  trips: [{ id: 't1', sn: '', place: '', start: '', end: '' }],
  reason: '',
}
/**
 * Months count from zero, so this is 4 May 2026, 01:00 UTC. The expected receipt text reads 09:00,
 * as attendance days and times here are eight hours ahead of UTC.
 */
const nine = Date.UTC(2026, 4, 4, 1)
const hourMs = 3_600_000
const receipt = { kind: 'in', at: nine, status: 'ok' }
const punching = 'POST /app/oa/orgs/o1/attendance/punch'

let page: EventTarget
beforeEach(() => {
  // One target serves as both `document` and `window`, so a `focus` event dispatched on it reaches
  // a listener on either. It is new for each test, which keeps listeners of pages that were not
  // left out of the next one.
  page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
})

interface Answer {
  status?: number
  body: unknown
}

/** A phone whose relay answers punches one after another; nothing at all once the answers have run out. */
async function setUp(
  answers: (Answer | ((sent: { requestId: string }) => Answer))[],
  store = memoryKeyValue(),
  locate = async () => ({ lat: 30, lng: 120 }),
  clock = new ManualClock(nine),
  kept = new Map<string, UnsentFieldPunch>(),
) {
  const { organisation, tellStatus } = testOffice({}, {})
  const records: { members?: object[] } = {}
  const sent: string[] = []
  vi.stubGlobal('fetch', async (url: string, { body, method }: RequestInit) => {
    const request = `${method} ${new URL(url).pathname}`
    if (request === 'GET /account/me') return Response.json({ username: 'me' })
    // Until a test sets `records.members`, this request falls through to the 502 below, so looking
    // back at an earlier day fails and the punch stays open.
    if (request === 'GET /app/oa/orgs/o1/attendance/daily' && records.members)
      return Response.json({ members: records.members })
    if (request !== punching) return new Response('{}', { status: 502 })
    // Recorded before an answer is looked for, so a punch whose answer gets lost still counts as
    // sent.
    sent.push(String(body))
    const next = answers.shift()
    if (!next) throw new TypeError('lost')
    // An answer may be a function because the request id is random: only the body that was sent
    // can tell a refusal which id to name.
    const answer = typeof next === 'function' ? next(JSON.parse(String(body))) : next
    return Response.json(answer.body, { status: answer.status ?? 200 })
  })
  const upload = vi.fn(async ({ name }: { name: string }) => ({ ok: true as const, id: 'p1', name, size: 3 }))
  const field = new FieldPunch(organisation, {
    clock,
    store,
    upload,
    locate,
    // The decoded photo has three bytes and an image type, which is enough to pass the checks for
    // empty, oversized and foreign files.
    capture: async () => ({ mediaType: 'image/jpeg', dataBase64: btoa('jpg') }),
    unsent: {
      // None of these three awaits anything, so `kept` has changed by the time the call returns.
      // Tests rely on that when they read `kept.size` right after an action.
      get: async (key) => kept.get(key),
      set: async (key, punch) => void kept.set(key, punch),
      delete: async (key) => void kept.delete(key),
    },
  })
  // The page count goes from 1 to 2 and back to 1 here. Only at 0 is running work aborted, so the
  // check started by this first page has to survive the second one's closing.
  const leave = field.whileShown()
  // A notice has opened the page once more, and the user went back from there.
  field.whileShown()()
  // `submit` returns false at once while the gate is `checking`, so nothing can be tried before
  // the account is known or the check has failed.
  await vi.waitFor(() => expect(field.snapshot().gate).not.toBe('checking'))
  const fill = async () => {
    field.toggle('in')
    await field.takePhoto()
  }
  return { clock, field, fill, kept, leave, records, tellStatus, sent, store, upload }
}

test('a lost answer locks every other punch, and the retry sends the same bytes after a restart too', async () => {
  const first = await setUp([])
  expect(locksPunches(first.field.snapshot())).toBe(false)
  await first.fill()
  // The first call sets `isBusy` before it awaits anything, so the second one returns at its first
  // condition. Both answer false: one was turned away, the other lost its answer.
  const doubleTap = [first.field.submit(eligibility), first.field.submit(eligibility)]
  expect(await Promise.all(doubleTap)).toEqual([false, false])
  expect(first.sent).toHaveLength(1)
  expect(first.field.snapshot()).toMatchObject({ isPending: true, isBusy: false, outcome: { isError: true } })
  // Copied before leaving, because `leave` drops the photos and deletes them from the map. The
  // copy is what a phone would still hold had the app been killed.
  const kept = new Map(first.kept)
  first.leave()
  // Forgetting goes by account: another user's deletion must leave this request in the store, or
  // the restart below would find nothing to retry.
  void forgetFieldPunches({ username: 'somebody' }, first.store)

  const again = await setUp([{ body: receipt }], first.store, undefined, undefined, kept)
  expect(again.field.snapshot()).toMatchObject({ isPending: true, isOpen: true })
  expect(locksPunches(again.field.snapshot())).toBe(true)
  // No photo is taken after the restart. The stored request already carries place, photo ids and
  // request id, so `submit` builds nothing and sends it as it stands.
  expect(await again.field.submit(eligibility)).toBe(true)
  expect(again.sent).toEqual(first.sent)
  expect(again.store.keys()).toEqual([])
  // Its photos would pass for another punch at the next start.
  expect(kept.size).toBe(0)
  expect(locksPunches(again.field.snapshot())).toBe(false)
})

const missed = { day: '2026-05-04', kind: 'in' }

test.each([
  ['has arrived', { in: { at: nine } }, { text: '上班打卡成功 · 2026-05-04 · 09:00', isError: false }],
  ['was never made', {}, { text: '2026-05-04 · 缺上班卡', isError: true, missed }],
])('a punch of yesterday isn’t made today: it %s', async (_, punches, outcome) => {
  const first = await setUp([])
  await first.fill()
  await first.field.submit(eligibility)
  first.leave()

  const clock = new ManualClock(nine + 24 * hourMs)
  const { field, records, tellStatus, sent, store } = await setUp([], first.store, undefined, clock)
  await vi.waitFor(() => expect(field.snapshot().outcome).toMatchObject({ isError: true }))
  // Now that the day has changed, `submit` asks for the records of the punch's day instead of
  // sending. They still answer 502, so the button stays locked.
  await field.submit(eligibility)
  expect([sent, locksPunches(field.snapshot())]).toEqual([[], true])
  const day = { day: '2026-05-04', result: 'absent', ...punches }
  records.members = [{ username: 'me', days: [day] }]
  // A status change makes the page look again. The request is overdue and nothing is busy, so the
  // check runs once more, this time with records that settle it either way.
  tellStatus('online')
  await vi.waitFor(() => expect(field.snapshot()).toMatchObject({ gate: 'open', isPending: false }))
  expect(field.snapshot().outcome).toEqual(outcome)
  expect([sent, store.keys(), locksPunches(field.snapshot())]).toEqual([[], [], false])
})

test('whoever left the page open finds the button free in the morning', async () => {
  const clock = new ManualClock(nine)
  const { field, fill, records, sent } = await setUp([], undefined, undefined, clock)
  await fill()
  await field.submit(eligibility)
  await clock.advance(24 * hourMs)
  records.members = [{ username: 'me', days: [{ day: '2026-05-04', result: 'absent' }] }]
  // Nobody has left the page, so the check at opening can't help here; coming back into focus has
  // to find the overdue request.
  page.dispatchEvent(new Event('focus'))
  await vi.waitFor(() => expect(field.snapshot().outcome?.missed).toEqual(missed))
  expect([sent.length, locksPunches(field.snapshot())]).toEqual([1, false])
})

test('a receipt goes with its day', async () => {
  const clock = new ManualClock(nine)
  const { field, fill } = await setUp([{ body: receipt }], undefined, undefined, clock)
  await fill()
  await field.submit(eligibility)
  // On the same day a look leaves the receipt alone; only the one after 24 hours clears it.
  page.dispatchEvent(new Event('focus'))
  expect(field.snapshot().outcome).toMatchObject({ isError: false })
  await clock.advance(24 * hourMs)
  page.dispatchEvent(new Event('focus'))
  expect(field.snapshot().outcome).toBeUndefined()
})

test('a day of which the relay keeps no records locks the button no longer than its user wants', async () => {
  // Throws from within the queue instead of letting it run out, since a receipt has to follow for
  // the later punch.
  const lost = () => {
    throw new TypeError('lost')
  }
  const clock = new ManualClock(nine)
  const { field, fill, records, sent } = await setUp([lost, { body: receipt }], undefined, undefined, clock)
  await fill()
  await field.submit(eligibility)
  await clock.advance(24 * hourMs)
  // An answer without the member is certain but settles nothing. Instead of locking the button for
  // good, it makes the request abandonable.
  records.members = []
  await field.submit(eligibility)
  expect(field.snapshot()).toMatchObject({ isPending: true, isAbandonable: true })
  // Abandoning also renews the day and kind asked for, so the next `submit` passes the day check
  // without another `toggle`. The old photos went with the request, hence the new one.
  field.abandon('in')
  expect(locksPunches(field.snapshot())).toBe(false)
  await field.takePhoto()
  expect(await field.submit(eligibility)).toBe(true)
  expect(sent).toHaveLength(2)
})

test('nothing is sent by a phone that has slept since the tap, nor what yesterday asked for', async () => {
  const clock = new ManualClock(nine)
  // Three hours are 10,800,000 ms against the 180,000 ms that place and photos may take together,
  // so the build throws before anything is stored. It is still the same day at noon, so the photo
  // stays.
  let sleepMs = 3 * hourMs
  const locate = async () => {
    await clock.advance(sleepMs)
    return { lat: 30, lng: 120 }
  }
  const { field, fill, sent } = await setUp([{ body: receipt }], undefined, locate, clock)
  await fill()
  const isRefused = async () => {
    expect(await field.submit(eligibility)).toBe(false)
    expect(field.snapshot()).toMatchObject({ isBusy: false, isPending: false, outcome: { isError: true } })
  }
  await isRefused()
  sleepMs = 0
  await clock.advance(24 * hourMs)
  await isRefused()
  expect([sent, field.snapshot().isOpen, field.snapshot().photos.length]).toEqual([[], false, 1])
  // Opening the form again makes today the day that asked for the punch; without it the day check
  // would refuse this one as well.
  field.toggle('in')
  expect(await field.submit(eligibility)).toBe(true)
})

test('a photo that comes once its page was left goes with no later punch', async () => {
  const { field, leave } = await setUp([])
  // The abort signal is taken before the camera opens, so leaving during the capture makes
  // `takePhoto` discard its result.
  const taking = field.takePhoto()
  leave()
  await taking
  expect(field.snapshot().photos).toEqual([])
})

test.each([
  [
    'a refusal of another request',
    { status: 409, body: { ...{ outcome: 'rejected', safeToAbandon: true }, error: 'no', requestId: 'x' } },
  ],
  ['a receipt for another kind', { body: { ...receipt, kind: 'out' } }],
  ['a receipt without a time', { body: { ...receipt, at: 'now' } }],
  ['trouble behind the relay', { status: 502, body: {} }],
])('%s leaves it open, until the account is deleted', async (_, answer) => {
  const { field, fill, store } = await setUp([answer])
  await fill()
  expect(await field.submit(eligibility)).toBe(false)
  expect(field.snapshot()).toMatchObject({ isPending: true, isAbandonable: false })
  expect(store.keys().filter((key) => key.startsWith('tovra.oa.field-pending.'))).toHaveLength(1)
  // Not awaited on purpose: the keys are read in the next statement, so the removal has to happen
  // before the function first waits.
  void forgetFieldPunches({ username: 'me' }, store)
  expect(store.keys()).toEqual([])
})

test('a final refusal can be let go, and a punch that was converted counts', async () => {
  const refuse = ({ requestId }: { requestId: string }) => ({
    status: 422,
    body: { outcome: 'rejected', safeToAbandon: true, requestId, error: '出差审批已失效' },
  })
  const { field, fill, sent, store } = await setUp([
    refuse,
    { body: { ...receipt, kind: 'out', mappedFrom: 'in' } },
  ])
  await fill()
  await field.submit(eligibility)
  expect(field.snapshot()).toMatchObject({ isAbandonable: true, outcome: { text: '出差审批已失效' } })
  // A refused request isn't sent again: `submit` stops at `isAbandonable`, so the count stays at
  // one.
  expect(await field.submit(eligibility)).toBe(false)
  expect(sent).toHaveLength(1)
  field.abandon('in')
  expect([store.keys(), locksPunches(field.snapshot())]).toEqual([[], false])
  // The form is still open after the refusal, so this call closes it and the `toggle` within
  // `fill` opens it again with its kind.
  field.toggle('in')
  await fill()
  expect(await field.submit(eligibility)).toBe(true)
})

test('nothing is sent that the phone could not store', async () => {
  // Storing comes before sending, so a failed write throws before the request leaves. The request
  // is already held in memory by then, which is why it counts as pending.
  const full: KeyValueStore = { ...memoryKeyValue(), set: () => false }
  const { field, fill, sent } = await setUp([], full)
  await fill()
  await field.submit(eligibility)
  expect([sent, field.snapshot().isPending]).toEqual([[], true])
})

test('a punch that was left while the phone looked for its place has no part in the next one', async () => {
  const place = heldReply<{ lat: number; lng: number }>()
  const { field, fill, leave, sent } = await setUp([{ body: receipt }], undefined, () => place.reply)
  await fill()
  const left = field.submit(eligibility)
  leave()
  field.whileShown()
  // Leaving has reset the view to `checking`, and the new page has an abort signal of its own. The
  // old `submit` still holds the aborted one and so ends without touching the new state.
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('open'))
  place.give({ lat: 30, lng: 120 })
  expect(await left).toBe(false)
  await fill()
  expect(await field.submit(eligibility)).toBe(true)
  expect(JSON.parse(sent[0]!).photos).toEqual(['p1'])
})

const unsent = '外勤打卡 · 未发送'

/** The app is killed while a photo is on its way. */
async function killed() {
  const { field, fill, kept, store, upload } = await setUp([])
  await fill()
  await field.takePhoto()
  upload.mockImplementationOnce(async ({ name }) => ({ ok: true as const, id: 'p1', name, size: 3 }))
  upload.mockImplementationOnce(() => new Promise(() => {}))
  // `toggle` ignores its kind while it closes the form, so changing to `out` takes two calls.
  field.toggle('in')
  field.toggle('out')
  void field.submit(eligibility)
  // Photos go up one after another. A second call therefore means that the first photo's id has
  // already been kept, while the second never arrives.
  await vi.waitFor(() => expect(upload).toHaveBeenCalledTimes(2))
  return (clock = new ManualClock(nine), answers: Answer[] = []) =>
    setUp(answers, store, undefined, clock, new Map(kept))
}

test('a punch whose photos were on their way when the app ended is there again, and can be sent', async () => {
  const start = await killed()
  const { field, kept, sent, upload } = await start(undefined, [{ body: { ...receipt, kind: 'out' } }])
  await vi.waitFor(() => expect(field.snapshot().photos).toHaveLength(2))
  expect(field.snapshot()).toMatchObject({
    isOpen: true,
    kind: 'out',
    trip: 't1',
    outcome: { text: unsent, isError: true },
  })
  upload.mockImplementationOnce(async ({ name }) => ({ ok: true as const, id: 'p2', name, size: 3 }))
  expect(await field.submit(eligibility)).toBe(true)
  // One upload is enough after the restart: the first photo came back with its id `p1`, and only
  // the second is sent, as `p2`.
  expect([upload.mock.calls.length, JSON.parse(sent[0]!).photos]).toEqual([1, ['p1', 'p2']])
  expect(kept.size).toBe(0)
})

test('the first photo is there again though the phone has ended the app for the second one', async () => {
  const { fill, kept, store } = await setUp([])
  await fill()
  // No `submit` has run, so this works only because a photo is kept as soon as it is added.
  const { field } = await setUp([], store, undefined, undefined, new Map(kept))
  await vi.waitFor(() => expect(field.snapshot().photos).toHaveLength(1))
  field.addInterruptedPhoto(new File(['jpg'], 'photo.jpg', { type: 'image/jpeg', lastModified: nine }))
  expect(field.snapshot().photos).toHaveLength(2)
})

test('of such a punch the next day has only the word that it wasn’t sent', async () => {
  const start = await killed()
  const { field, kept } = await start(new ManualClock(nine + 24 * hourMs))
  const missed = { day: '2026-05-04', kind: 'out' }
  await vi.waitFor(() =>
    expect(field.snapshot().outcome).toEqual({ text: `2026-05-04 · ${unsent}`, isError: true, missed }),
  )
  expect([field.snapshot().photos, kept.size]).toEqual([[], 0])
})

test.each([
  ['lay there', false],
  ['were on their way', true],
])('photos that %s overnight can’t be sent as today’s', async (_, isSending) => {
  const clock = new ManualClock(nine)
  const { field, fill, kept, upload } = await setUp([], undefined, undefined, clock)
  await fill()
  page.dispatchEvent(new Event('focus'))
  expect(field.snapshot().photos).toHaveLength(1)
  const { reply, give } = heldReply<never>()
  upload.mockImplementationOnce(() => reply)
  const sending = isSending && field.submit(eligibility)
  // The night must fall during the upload, not before it, so the test waits until the photo is on
  // its way.
  if (isSending) await vi.waitFor(() => expect(upload).toHaveBeenCalled())
  await clock.advance(24 * hourMs)
  // A busy punch isn't given up by this look. In the sending case the photos go only after the
  // failed upload has ended `isBusy` and `submit` checks the day itself.
  page.dispatchEvent(new Event('focus'))
  give({ ok: false, error: '' } as never)
  await sending
  const outcome = { text: `2026-05-04 · ${unsent}`, isError: true, missed }
  expect(field.snapshot()).toMatchObject({ isOpen: false, photos: [], outcome })
  expect(kept.size).toBe(0)
})

test.each<[string, (field: FieldPunch, leave: () => void) => void]>([
  ['left', (_, leave) => leave()],
  ['taken out', ({ removePhoto, snapshot }) => snapshot().photos.forEach(removePhoto)],
])('photos that were %s don’t come back', async (_, drop) => {
  const { field, kept, leave } = await (await killed())()
  await vi.waitFor(() => expect(field.snapshot().photos).toHaveLength(2))
  // Removing while iterating skips no photo, because each removal puts a new array into the view
  // and `forEach` stays on the old one.
  drop(field, leave)
  expect(kept.size).toBe(0)
})

test.each([
  ['this day', nine, 1],
  ['the day before', nine - 24 * hourMs, 0],
])('of photos during which the phone had ended the app one of %s is there again', async (_, at, count) => {
  const { field } = await setUp([])
  field.addInterruptedPhoto(new File(['jpg'], 'photo.jpg', { type: 'image/jpeg', lastModified: at }))
  expect(field.snapshot().photos).toHaveLength(count)
})

test('photos that have arrived are not sent again', async () => {
  const { field, fill, sent, upload } = await setUp([{ body: receipt }])
  await fill()
  await field.takePhoto()
  upload.mockImplementationOnce(async ({ name }) => ({ ok: true as const, id: 'p1', name, size: 3 }))
  upload.mockImplementationOnce(async () => ({ ok: false as const, error: '上传失败' }) as never)
  expect(await field.submit(eligibility)).toBe(false)
  // The failure came while the request was still being built, so nothing is pending and ordinary
  // punches stay possible.
  expect(locksPunches(field.snapshot())).toBe(false)
  upload.mockImplementationOnce(async ({ name }) => ({ ok: true as const, id: 'p2', name, size: 3 }))
  expect(await field.submit(eligibility)).toBe(true)
  // Three calls in all: two in the first try, of which the second failed, and one in the retry.
  // The ids keep the order of the photos.
  expect([upload.mock.calls.length, JSON.parse(sent[0]!).photos]).toEqual([3, ['p1', 'p2']])
})

test('a stored request that cannot be read stays, and nothing else is punched', async () => {
  const first = await setUp([])
  await first.fill()
  await first.field.submit(eligibility)
  const key = first.store.keys().find((name) => name.startsWith('tovra.oa.field-pending.'))
  first.store.set(key!, '{"source":"mobile"}')
  const { field, store } = await setUp([], first.store)
  await settled()
  expect(field.snapshot().gate).toBe('failed')
  // An unreadable request may still have been recorded, so it is neither deleted nor overwritten,
  // and the failed gate keeps the button locked.
  expect([locksPunches(field.snapshot()), store.get(key!)]).toEqual([true, '{"source":"mobile"}'])
})

test('where somebody is, and their photos, go to the relay alone', async () => {
  const { organisation } = testOffice({}, {})
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string, { redirect }: RequestInit) => {
    const { pathname } = new URL(url)
    asked.push(`${pathname} ${redirect}`)
    // One body answers all three requests: the account reads `username`, the upload `id` and the
    // punch the receipt's fields.
    return Response.json({ username: 'me', id: 'p1', ...receipt })
  })
  const field = new FieldPunch(organisation, {
    store: memoryKeyValue(),
    locate: async () => ({ lat: 30, lng: 120 }),
    capture: async () => ({ mediaType: 'image/jpeg', dataBase64: btoa('jpg') }),
  })
  field.whileShown()
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('open'))
  await field.takePhoto()
  expect(await field.submit(eligibility)).toBe(true)
  const paths = ['/account/me', '/app/im/upload', '/app/oa/orgs/o1/attendance/punch']
  // The list is compared whole, so a further request or another order fails too. With `redirect`
  // set to `error`, `fetch` rejects a redirect instead of carrying the data to another address.
  expect(asked).toEqual(paths.map((path) => `${path} error`))
})

test('photos that never come can be asked for again', async () => {
  const clock = new ManualClock()
  const { organisation } = testOffice({}, {})
  // Settles only through its abort signal, so loading can end here by nothing but a timeout.
  vi.stubGlobal('fetch', (_: string, { signal }: { signal: AbortSignal }) => {
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  const details = { id: 'f1', approvalId: '', place: '', lat: 0, lng: 0, photos: [{ id: 'p1', name: '' }] }
  const photos = new SitePhotos(organisation, details, clock)
  const loading = photos.load()
  // Awaiting `loading` first would hang, as its timeout runs on this clock and time moves only
  // here.
  await clock.advance(120_000)
  await loading
  expect(photos.snapshot()).toMatchObject({ isLoading: false, error: expect.stringContaining('重试') })
})
