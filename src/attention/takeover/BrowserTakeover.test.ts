/*
 * Drives `BrowserTakeover` against a fake computer and a clock that moves by hand. `browser`
 * builds both: `command` logs what the takeover sends and answers from the queue in `next`, or
 * with the usual reply if nothing is queued. Tests compare that log, through `calls` and `sent`,
 * with the state in `snapshot`. Cards made by one `browser` share `claims` and `owed`, and that is
 * how one card learns what another holds or failed to give back.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { BrowserVideoReceiver } from '#remote/browser/video/BrowserVideoReceiver.ts'
import { BrowserTakeover } from './BrowserTakeover.ts'
import type { TakeoverFrame } from './takeoverFrame.ts'

type Reply = Record<string, unknown>

const frame = {
  frameId: 'f1',
  url: 'https://example.org/',
  width: 800,
  height: 600,
  dataUrl: 'data:image/png;base64,AA==',
  capabilities: { version: 3, direct: true, edit: true },
}
/**
 * `x` and `y` are fractions of the page, so this is its middle.
 */
const tap = { type: 'direct', interactionId: 'g', pointer: 'touch', phase: 'start', x: 0.5, y: 0.5 } as const
const refused = (code: string, more: object = {}) => ({ ok: false, code, message: code, ...more })
/**
 * `command` throws a queued `Error` instead of returning it, which stands for a line that broke
 * before an answer came.
 */
const cut = new Error('timed out')

/** A computer that does as it is told, unless a test has it answer something else, in turn. */
function browser(claims = new Map<string, BrowserTakeover>()) {
  const clock = new ManualClock()
  // Replies are taken from the front, one per call. A queued promise keeps its call open until the
  // test resolves it.
  const next: Record<string, (Reply | Error | Promise<Reply>)[]> = {}
  const calls: [string, Reply][] = []
  // Each lease granted by the usual reply gets a new number, so the log shows which one a call
  // belongs to.
  let leases = 0
  const usual: Record<string, () => Reply> = {
    claim: () => ({ ok: true, leaseId: `lease ${++leases}` }),
    frame: () => ({ ok: true, frame }),
    input: () => ({ ok: true, applied: true }),
    complete: () => ({ ok: true, completed: true }),
    release: () => ({ ok: true }),
  }
  const command = async (method: string, params: object) => {
    const name = method.replace('browser.takeover.', '')
    // Logged before the reply is awaited, so a call that never gets an answer is counted too.
    calls.push([name, params as Reply])
    // A method without a usual reply, such as `video`, needs one in the queue, or this line
    // throws.
    const reply = (await next[name]?.shift()) ?? usual[name]!()
    if (reply instanceof Error) throw reply
    return reply
  }
  const request = { id: 't1', url: 'https://example.org/', tabId: 'b-1' }
  const owed = new Map<string, string>()
  // Tests set `active` themselves to say whether a live picture is running.
  const video = { active: false, start: vi.fn(), stop: vi.fn(), still: () => 'still', currentFrame: vi.fn() }
  // Keeps the options that each receiver was made with, so a test can call `readFrame`, `frame`,
  // `fallback` and `signal` as the receiver would.
  const live: ConstructorParameters<typeof BrowserVideoReceiver<TakeoverFrame>>[0][] = []
  const createVideo = (options: (typeof live)[number]) => {
    live.push(options)
    return video as unknown as BrowserVideoReceiver<TakeoverFrame>
  }
  const card = () => new BrowserTakeover({ host: 'pc', request, command, clock, claims, owed, createVideo })
  const takeover = card()
  const sent = (name: string) => calls.filter(([called]) => called === name).map(([, params]) => params)
  const failure = () => takeover.snapshot().failure?.code
  // `now` is `snapshot` taken off its object, so it has to work without `this`.
  return { takeover, card, clock, next, calls, sent, failure, live, video, now: takeover.snapshot }
}

test('the page is taken, touched with numbered inputs, and given back', async () => {
  const { takeover, calls, now } = browser()
  await takeover.connect()
  expect(now()).toMatchObject({ isFresh: true, isBusy: false, frame: { frameId: 'f1', canTouch: true } })
  expect(await takeover.send(tap, 'f1')).toBe('sent')
  expect(await takeover.wheel({ type: 'wheel', x: 0.5, y: 0.5, dx: 0, dy: 48 }, 'f1')).toBe('sent')
  expect(await takeover.complete()).toBe(true)
  // `complete` may resolve while the release is still under way; the log is whole after that.
  await vi.waitFor(() => expect(now().isReleasing).toBe(false))
  const named = { id: 't1', leaseId: 'lease 1' }
  // The fractions became pixels of the 800 × 600 frame: 0.5 × 800 = 400 and 0.5 × 600 = 300. The
  // tap above goes out with its fractions unchanged.
  const wheel = { type: 'wheel', x: 400, y: 300, deltaX: 0, deltaY: 48 }
  expect(calls).toEqual([
    ['claim', { id: 't1' }],
    ['frame', named],
    ['input', { ...named, frameId: 'f1', seq: 1, input: tap }],
    ['input', { ...named, frameId: 'f1', seq: 2, input: wheel }],
    ['complete', named],
    ['release', named],
  ])
  expect(now()).toMatchObject({ isClosed: true, isFresh: false })
})

test('a video that ends late names the takeover to which it belonged', async () => {
  const { takeover, live, next, sent } = browser()
  next.video = [{ ok: true }]
  await takeover.connect()
  await takeover.release()
  // By now the lease is given back, yet the signal still has to carry the one its receiver was
  // made under.
  await live[0]!.signal({ action: 'stop', streamId: 's1' })
  expect(sent('video')).toEqual([{ id: 't1', leaseId: 'lease 1', video: { action: 'stop', streamId: 's1' } }])
})

test('one card at a time has a request on this phone', async () => {
  const { takeover, card, sent } = browser()
  const other = card()
  await takeover.connect()
  await other.connect()
  expect(other.snapshot().failure?.code).toBe('local_claimed')
  // The second card was turned away on the phone itself, without asking the computer.
  expect(sent('claim')).toHaveLength(1)
  takeover.leave()
  await other.connect()
  expect(other.snapshot().leaseId).toBe('lease 2')
})

test('two quick taps take it over once', async () => {
  const { takeover, sent } = browser()
  // Both calls start before either has an answer, so the second has to notice the first.
  await Promise.all([takeover.connect(), takeover.connect()])
  expect(sent('claim')).toHaveLength(1)
})

test('a moving page is looked at again, after 150 and 300 ms', async () => {
  const { takeover, clock, next, now, sent } = browser()
  // The two refusals cost 150 + 300 = 450 ms, so there is no picture at 449 ms, and the third read
  // brings one at 450.
  next.frame = [refused('geometry_changed'), refused('geometry_changed')]
  // Not awaited, as it can't finish until the clock is moved.
  void takeover.connect()
  await clock.advance(449)
  expect(now().frame).toBeUndefined()
  await clock.advance(1)
  expect(now().isFresh).toBe(true)
  expect(sent('frame')).toHaveLength(3)
})

// The columns are the name, the computer's reply, what `send` returns, the failure shown, and
// whether the lease is kept. A refusal counts for this input if it carries its number: the first
// input has 1, so one with `seq: 7` leaves open what became of it, and the lease is dropped.
test.each<[string, Reply | Error, string, string | undefined, boolean]>([
  [
    'one that the browser declined',
    refused('busy', { notDispatched: true, leaseRetained: true, seq: 1 }),
    'rejected',
    undefined,
    true,
  ],
  [
    'one declined for another input',
    refused('busy', { notDispatched: true, leaseRetained: true, seq: 7 }),
    'uncertain',
    'busy',
    false,
  ],
  ['one for an old picture', refused('stale_frame'), 'not_sent', undefined, true],
  ['one after an unfinished one', refused('input_held'), 'not_sent', 'input_held', false],
  ['one without a confirmation', { ok: true }, 'uncertain', 'input_unconfirmed', false],
  ['one without an answer', cut, 'uncertain', 'input_unconfirmed', false],
])('an input: %s', async (_, reply, result, code, isKept) => {
  const { takeover, next, failure, now, sent } = browser()
  await takeover.connect()
  next.input = [reply]
  expect(await takeover.send(tap, 'f1')).toBe(result)
  expect(failure()).toBe(code)
  expect(now().leaseId !== undefined).toBe(isKept)
  // Whatever the reply, the input isn't sent again: it may have been applied, and a second one
  // would then tap twice.
  expect(sent('input')).toHaveLength(1)
})

test('a page that takes no input is shown, and nothing is sent to it', async () => {
  const { takeover, next, now, sent } = browser()
  next.frame = [{ ok: true, frame: { ...frame, inputBlocked: { code: 'busy', message: 'busy' } } }]
  await takeover.connect()
  expect(now()).toMatchObject({ isFresh: true, frame: { inputBlocked: { code: 'busy' } } })
  // The picture is fresh and the lease is held; `inputBlocked` alone keeps the tap back.
  expect(await takeover.send(tap, 'f1')).toBe('not_sent')
  expect(sent('input')).toEqual([])
})

test('the page is given back only after the last input has arrived', async () => {
  const { takeover, next, calls } = browser()
  await takeover.connect()
  // A placeholder: the promise below runs its function at once and puts its own `resolve` here.
  let apply = (_: Reply) => {}
  next.input = [new Promise((resolve) => (apply = resolve))]
  void takeover.send(tap, 'f1')
  const completed = takeover.complete()
  await Promise.resolve()
  // The last call is still the input, so `complete` waits for its reply before it sends anything.
  expect(calls.at(-1)?.[0]).toBe('input')
  apply({ ok: true, applied: true })
  expect(await completed).toBe(true)
})

test('a lease that could not be given back is given back before the next one is taken', async () => {
  const { takeover, next, failure, calls } = browser()
  await takeover.connect()
  // One failure for the release here, and one for the attempt that `connect` makes before it would
  // claim.
  next.release = [cut, cut]
  expect(await takeover.release()).toBe(false)
  expect(failure()).toBe('transport_error')
  expect(takeover.snapshot().isOwed).toBe(true)
  await takeover.connect()
  // No second claim: as long as the old lease is owed, `connect` stops there.
  expect(calls.map(([name]) => name)).toEqual(['claim', 'frame', 'release', 'release'])
  // A lease that has expired counts as given back, so the way to `lease 2` is free.
  next.release = [refused('lease_expired')]
  await takeover.connect()
  expect(takeover.snapshot()).toMatchObject({
    leaseId: 'lease 2',
    isFresh: true,
    isOwed: false,
    failure: undefined,
  })
})

test('leaving while the computer is away lets another card try', async () => {
  const claims = new Map<string, BrowserTakeover>()
  const { takeover, next } = browser(claims)
  await takeover.connect()
  // This release never gets an answer, so the claim has to be dropped without waiting for it.
  next.release = [new Promise(() => {})]
  takeover.leave()
  expect(claims.size).toBe(0)
})

test('what the computer never heard of is given back by the next card, so that it isn’t taken for another device', async () => {
  const { takeover, card, next, calls } = browser()
  await takeover.connect()
  next.release = [cut]
  takeover.leave()
  const later = card()
  await later.connect()
  // The first two calls, claim and frame of the first card, are left out. `lease 1` is released
  // twice: by `leave`, where the line broke, and by the later card before its own claim.
  expect(calls.slice(2).map(([name, { leaseId }]) => [name, leaseId])).toEqual([
    ['release', 'lease 1'],
    ['release', 'lease 1'],
    ['claim', undefined],
    ['frame', 'lease 2'],
  ])
})

test.each<[string, (takeover: BrowserTakeover) => void]>([
  ['leaves', (takeover) => takeover.leave()],
  ['puts the phone away', (takeover) => void takeover.release()],
])('whoever %s while it connects anew takes nothing over', async (_, go) => {
  const { takeover, next, sent } = browser()
  await takeover.connect()
  let confirm = (_: Reply) => {}
  // Holds `reconnect` between giving back the old lease and claiming a new one, the moment at
  // which the user goes.
  next.release = [new Promise((resolve) => (confirm = resolve))]
  const reconnected = takeover.reconnect()
  await vi.waitFor(() => expect(sent('release')).toHaveLength(1))
  go(takeover)
  confirm({ ok: true })
  await reconnected
  // The one claim is that of the first `connect`.
  expect(sent('claim')).toHaveLength(1)
})

test('a computer that is back is told again what it missed', async () => {
  const { takeover, next, failure, now, sent } = browser()
  await takeover.connect()
  // The first attempt stays open for good; `resume` has to send another instead of waiting for it.
  next.release = [new Promise(() => {})]
  void takeover.release()
  await vi.waitFor(() => expect(sent('release')).toHaveLength(1))
  await takeover.resume()
  expect(now()).toMatchObject({ isOwed: false, isReleasing: false })

  next.claim = [cut]
  await takeover.connect()
  expect(failure()).toBe('transport_error')
  await takeover.resume()
  expect(failure()).toBeUndefined()

  await takeover.connect()
  // The refresh fails and the `connect` after it hangs, so `resume` has to get past a read that is
  // still open.
  next.frame = [cut, new Promise(() => {})]
  await takeover.refresh()
  void takeover.connect()
  // The fourth frame call is the one that hangs.
  await vi.waitFor(() => expect(sent('frame')).toHaveLength(4))
  await takeover.resume()
  expect(now()).toMatchObject({ isFresh: true, failure: undefined })
})

test('a lease that comes after the user left goes back at once', async () => {
  const { takeover, next, sent, now } = browser()
  let grant = (_: Reply) => {}
  next.claim = [new Promise((resolve) => (grant = resolve))]
  const connected = takeover.connect()
  await vi.waitFor(() => expect(sent('claim')).toHaveLength(1))
  // There is no lease to give back yet, so nothing is sent here. The grant that comes later has to
  // be returned by the `connect` that asked for it.
  await takeover.release()
  grant({ ok: true, leaseId: 'late' })
  await connected
  expect(sent('release')).toEqual([{ id: 't1', leaseId: 'late' }])
  expect(now()).toMatchObject({ leaseId: undefined, isBusy: false })
})

test('a cut line keeps the last picture, and the notice goes when the line is back', async () => {
  const { takeover, clock, next, failure, now } = browser()
  await takeover.connect()
  // One failure for the refresh and one for the retry 2000 ms later; the retry at 4000 ms gets the
  // usual frame.
  next.frame = [cut, cut]
  await takeover.refresh()
  expect(now()).toMatchObject({ isFresh: false, frame: { frameId: 'f1' }, leaseId: 'lease 1' })
  // The old picture is still shown, but a tap on it could hit something that has moved since, so
  // it isn't sent.
  expect(await takeover.send(tap, 'f1')).toBe('not_sent')
  await clock.advance(2000)
  expect(failure()).toBe('transport_error')
  await clock.advance(2000)
  expect(now()).toMatchObject({ isFresh: true, failure: undefined })
  await takeover.release()
  // No retry may stay on the clock after the page is given back.
  expect(clock.pending).toBe(0)
})

// `ended` is told as `request_closed`, and both close the card. A claim that is `ok` but has no
// `leaseId` counts as unsupported and leaves it open.
test.each<[string, Reply, string, boolean]>([
  ['is over', refused('request_closed'), 'request_closed', true],
  ['has ended', refused('ended'), 'request_closed', true],
  ['is somebody else’s', refused('already_claimed'), 'already_claimed', false],
  ['grants nothing', { ok: true }, 'unsupported', false],
])('a request that %s', async (_, reply, code, isClosed) => {
  const { takeover, next, failure, now } = browser()
  next.claim = [reply]
  await takeover.connect()
  expect(failure()).toBe(code)
  expect(now()).toMatchObject({ isClosed, isBusy: false, leaseId: undefined })
})

test('a picture that is none is refused, whatever its address', async () => {
  const { takeover, next, failure } = browser()
  // `dataUrl` has to hold the picture itself; a web address is refused although it ends in `.png`.
  next.frame = [{ ok: true, frame: { ...frame, dataUrl: 'https://example.org/track.png' } }]
  await takeover.connect()
  expect(failure()).toBe('capture_failed')
})

test('a live picture takes the place of single ones until it breaks off', async () => {
  const { takeover, sent, live, video, now } = browser()
  await takeover.connect()
  const [{ readFrame, frame: show, fallback }] = live as [(typeof live)[number]]
  const picture = { ...frame, frameId: 'live', dataUrl: undefined }
  // Without a `crop` a live frame isn't accepted; with one, below, it is.
  expect(readFrame(picture)).toBeUndefined()
  video.active = true
  show(readFrame({ ...picture, crop: { x: 0, y: 0, width: 1, height: 1 } })!)
  // Asks for nothing while the video is active, so the count of frame calls stays at 1.
  await takeover.refresh()
  expect(now()).toMatchObject({ frame: { frameId: 'live', dataUrl: '' }, isFresh: true })
  expect(sent('frame')).toHaveLength(1)
  video.active = false
  fallback()
  // The last live frame stays, now with the still image as its `dataUrl`, until a single picture
  // replaces it.
  expect(now().frame).toMatchObject({ frameId: 'live', dataUrl: 'still' })
  await vi.waitFor(() => expect(now().frame?.frameId).toBe('f1'))
  await takeover.connect()
  // Connecting again under the same lease keeps the receiver; `reconnect` takes a new lease and
  // makes a new one.
  expect(live).toHaveLength(1)
  await takeover.reconnect()
  expect(live).toHaveLength(2)
  await takeover.release()
  // Once for each of the two receivers.
  expect(video.stop).toHaveBeenCalledTimes(2)
})

test('a single picture that comes late doesn’t cover the live one', async () => {
  const { takeover, clock, next, live, video, now } = browser()
  let answer = (_: Reply) => {}
  // The first read fails and the retry after 2000 ms hangs, so its answer can be given after the
  // video has begun.
  next.frame = [cut, new Promise<Reply>((resolve) => (answer = resolve))]
  await takeover.connect()
  await clock.advance(2000)
  video.active = true
  const crop = { x: 0, y: 0, width: 1, height: 1 }
  live[0]!.frame(live[0]!.readFrame({ ...frame, crop, frameId: 'live', dataUrl: undefined })!)
  answer({ ok: true, frame })
  // Lets the late answer be handled first; otherwise the check would pass before it could do harm.
  await settled()
  expect(now().frame).toMatchObject({ frameId: 'live' })
})
