/*
 * Drives a BrowserViewer against a scripted computer and checks what it publishes and which
 * commands it sends. Each test calls look(), which wires the viewer to a manual clock, counted ids
 * and a fake `command` that records every call before it answers. Replies queued in `next` are
 * used up first, one for each call of that name; after that the `usual` handlers answer from the
 * shared `host` state. Time passes only through the clock, so retries and pauses are exact, and a
 * test can hold an answer back by queueing a promise.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { BrowserViewer } from './BrowserViewer.ts'
import { keepLooking } from './keepLooking.ts'
import type { BrowserVideoReceiver } from './video/BrowserVideoReceiver.ts'
import type { BrowserViewerFrame, BrowserViewerInput } from './viewerRecords.ts'

type Params = Record<string, unknown>
/**
 * An Error is thrown as a failed call, a promise keeps the call under way until the test settles
 * it, and plain params are the answer.
 */
type Reply = Params | Error | Promise<Params>
type VideoOptions = ConstructorParameters<typeof BrowserVideoReceiver<BrowserViewerFrame>>[0]

const page = {
  frameId: 'f1',
  url: 'https://example.org/',
  width: 600,
  height: 800,
  dataUrl: 'data:image/png;base64,AA==',
}
/**
 * A refusal is an answer: the computer did hear the command. `cut` stands for the opposite, where
 * nobody knows whether it was carried out.
 */
const refused = (code: string) => ({ ok: false, code })
const cut = new UnconfirmedError('timed out')
const tap = (phase: 'start' | 'end') =>
  ({ type: 'direct', interactionId: 'g', pointer: 'touch', phase, x: 0.5, y: 0.5 }) as const
const typed = { type: 'edit', targetId: 'name', action: 'insert', text: 'a' } as const

/** A browser that does as it is told, unless a test has it answer something else, in turn. */
function look({ phase = 'ai', videoSupported = false } = {}) {
  const clock = new ManualClock()
  const next: Record<string, Reply[]> = {}
  const calls: [string, Params][] = []
  // `lease` counts the leases given out and also serves as generation; `requestId` is the name
  // under which the latest one was asked for.
  const host = { phase, lease: 0, requestId: '', frames: 0 }
  const state = () => ({
    viewerId: 'v',
    leaseId: `lease ${host.lease}`,
    generation: host.lease,
    phase: host.phase,
    capabilities: ['direct', 'edit', 'scroll', 'navigate', 'stop', 'back'],
    videoSupported,
  })
  const usual: Record<string, (params: Params) => Params> = {
    open({ requestId }) {
      // The same name gets the same lease again, a new name a new one. The viewer draws 'id 1' for
      // opening and 'id 2' for the hand-back, so its first renewal comes as 'id 3' and gets 'lease
      // 2'.
      if (requestId !== host.requestId) host.lease++
      host.requestId = String(requestId)
      return { ok: true, state: state() }
    },
    frame: () => ({ ok: true, frame: { ...page, frameId: `f${++host.frames}` }, state: state() }),
    input({ input }) {
      // Any input but `stop` takes the browser over, which is also what the viewer concludes after
      // a confirmed input.
      if ((input as BrowserViewerInput).type !== 'stop') host.phase = 'human'
      return { ok: true }
    },
    complete() {
      host.phase = 'ai'
      return { ok: true, completed: true }
    },
    release: () => ({ ok: true }),
    video: () => ({ ok: true }),
  }
  const command = async (method: string, params: object) => {
    const name = method.replace('browser.viewer.', '')
    calls.push([name, params as Params])
    // An empty or absent queue yields undefined and falls through to the usual answer, so a test
    // queues only what should differ.
    const reply = (await next[name]?.shift()) ?? usual[name]!(params as Params)
    if (reply instanceof Error) throw reply
    return reply
  }
  let ids = 0
  const videos: (VideoOptions & { isActive: boolean; isStopped: boolean })[] = []
  const createVideo = (options: VideoOptions) => {
    // The options stay reachable next to the two flags, so a test can call `frame` or `fallback`
    // as the receiver would. The getter below reads the same object, so setting isActive takes
    // effect at once.
    const video = { ...options, isActive: false, isStopped: false }
    videos.push(video)
    return {
      get active() {
        return video.isActive
      },
      start: async () => {},
      stop: () => Object.assign(video, { isStopped: true }),
      still: () => 'data:image/jpeg;base64,BB==',
      currentFrame: () => undefined,
    } as unknown as BrowserVideoReceiver<BrowserViewerFrame>
  }
  const viewer = new BrowserViewer({ world: 'code', sessionId: 's1' }, command, {
    clock,
    newId: () => `id ${++ids}`,
    createVideo,
    isVideoSupported: () => true,
  })
  const sent = (name: string) => calls.filter(([called]) => called === name).map(([, params]) => params)
  // `now` is the snapshot function, not a snapshot: each call reads the current state.
  return { viewer, clock, next, calls, sent, host, videos, now: viewer.snapshot }
}

test('the browser is watched, taken over by the first touch, and given back', async () => {
  const { viewer, calls, now } = look()
  await viewer.open()
  expect(now()).toMatchObject({
    busy: false,
    canWatch: true,
    state: { phase: 'ai' },
    frame: { frameId: 'f1' },
  })
  expect(await viewer.send(tap('start'), 'f1')).toBe('sent')
  expect(now().state?.phase).toBe('human')
  expect(await viewer.send(tap('end'), 'f1')).toBe('sent')
  expect(await viewer.complete()).toBe(true)
  expect(now()).toMatchObject({ completing: false, state: { phase: 'ai' } })
  viewer.dispose()
  // dispose returns before the release is sent, since that waits for its turn.
  await settled()
  const scope = { world: 'code', sessionId: 's1' }
  const named = { ...scope, viewerId: 'v', leaseId: 'lease 1', generation: 1 }
  // The touch start fetches no picture because the gesture is still under way; its end does. The
  // hand-back is followed by one more look, and the release still names the lease although the
  // viewer is closed.
  expect(calls).toEqual([
    ['open', { ...scope, requestId: 'id 1' }],
    ['frame', named],
    ['input', { ...named, frameId: 'f1', seq: 1, input: tap('start') }],
    ['input', { ...named, frameId: 'f1', seq: 2, input: tap('end') }],
    ['frame', named],
    ['complete', { ...named, completionId: 'id 2' }],
    ['frame', named],
    ['release', named],
  ])
})

test('whoever isn’t admitted is refused after six seconds, and sees nothing of the page any more', async () => {
  const { viewer, clock, next, sent, now } = look()
  await viewer.open()
  // The pauses are 400 + 800 + 1600 + 3200 = 6000 ms. They follow the first four refusals; the
  // fifth finds no pause left and becomes the error. With the opening that succeeded, that makes
  // six calls.
  next.open = Array.from({ length: 5 }, () => refused('not_authorized'))
  // Not awaited, because it can't finish until the clock is moved on.
  void viewer.reconnect()
  await clock.advance(5999)
  // The picture goes with the first refusal, not with the last.
  expect(now()).toMatchObject({ busy: true, frame: undefined })
  await clock.advance(1)
  expect(now()).toMatchObject({ busy: false, error: 'not_authorized' })
  expect(sent('open')).toHaveLength(6)
})

test.each<[string, Reply, object]>([
  ['is over already', { ok: true, completed: true }, { completed: true }],
  ['says nothing', { ok: true }, { completed: false, error: 'connection' }],
  ['is too old', new Error('Unknown method: browser.viewer.open'), { error: 'unsupported_method' }],
  ['does not start', refused('browser_unavailable'), { error: 'browser_unavailable' }],
])('a browser that %s', async (_, reply, view) => {
  const { viewer, next, calls, now } = look()
  next.open = [reply]
  await viewer.open()
  expect(now()).toMatchObject(view)
  // None of these replies brings a state, so neither a picture nor a second opening follows.
  expect(calls).toHaveLength(1)
})

// The columns are the reply, the result of send, the view afterwards and the seq of the next
// input. A refused input gives its number back, so the next one is 1 again. That number is
// compared only in rows that end without an error.
test.each<[string, Reply, string, object, number]>([
  ['one for an old picture', refused('stale_frame'), 'not_sent', { error: undefined }, 1],
  [
    'one while another phone has it',
    refused('already_claimed'),
    'not_sent',
    { refusal: 'already_claimed' },
    1,
  ],
  ['one that nobody may send', refused('not_authorized'), 'not_sent', { error: 'not_authorized' }, 1],
  ['one with an unknown refusal', refused('what'), 'uncertain', { error: 'uncertain', uncertain: true }, 2],
  ['one without an answer', cut, 'uncertain', { error: 'uncertain', uncertain: true }, 2],
])('an input: %s', async (_, reply, result, view, nextSeq) => {
  const { viewer, next, sent, now } = look()
  await viewer.open()
  next.input = [reply]
  expect(await viewer.send(typed, 'f1')).toBe(result)
  expect(now()).toMatchObject(view)
  if (now().uncertain) {
    // The first edit may have reached the page, and a second could insert the same letter twice.
    // The viewer therefore sends nothing until reconnect has brought a new lease.
    expect(await viewer.send(typed, 'f1')).toBe('not_sent')
    expect(sent('input')).toHaveLength(1)
    await viewer.reconnect()
    expect(now()).toMatchObject({ uncertain: false, error: undefined, state: { leaseId: 'lease 2' } })
  } else if (!now().error) {
    await viewer.send(typed, 'f1')
    expect(sent('input').at(-1)).toMatchObject({ seq: nextSeq })
  }
})

test('an address is tried once more on a page that has changed', async () => {
  const { viewer, next, sent } = look()
  await viewer.open()
  // The first refusal makes the viewer fetch picture f2 and aim at that. The second is final, as a
  // retry isn't retried.
  next.input = [refused('document_changed'), refused('stale_frame')]
  expect(await viewer.input({ type: 'navigate', url: 'https://example.org/' })).toBe('not_sent')
  expect(sent('input').map(({ frameId }) => frameId)).toEqual(['f1', 'f2'])
  // `tab_new` isn't among the capabilities the fake browser reports, so it is turned down before a
  // command goes out.
  expect(await viewer.input({ type: 'tab_new' })).toBe('not_sent')
  expect(sent('input')).toHaveLength(2)
})

test('buttons tapped quickly take turns, and so does the hand-back right after a return', async () => {
  const { viewer, sent, now } = look()
  await viewer.open()
  // With plain `input` the calls made while the first is under way would be dropped; inTurn queues
  // them.
  await Promise.all(Array.from({ length: 4 }, () => viewer.inTurn({ type: 'back' })))
  expect(sent('input').map(({ seq }) => seq)).toEqual([1, 2, 3, 4])
  // resume queues a new opening, and the fifth `back` and the hand-back line up behind it. The
  // hand-back needs the phase to be 'human', which the earlier inputs have brought about.
  viewer.suspend()
  viewer.resume()
  void viewer.inTurn({ type: 'back' })
  await viewer.handBack()
  expect(sent('input')).toHaveLength(5)
  expect(now()).toMatchObject({ completing: false, completed: true })
})

test('a picture asked for before the first touch doesn’t give the browser back', async () => {
  const { viewer, clock, next, now, host } = look()
  await viewer.open()
  let arrive = (_: Params) => {}
  next.frame = [new Promise((resolve) => (arrive = resolve))]
  void viewer.refresh()
  // Puts the touch 50 ms after the request for the picture. The phase in that late answer is older
  // than the confirmed input and is ignored, while the rest of the answer is taken over.
  await clock.advance(50)
  await viewer.send(tap('start'), 'f1')
  host.phase = 'ai'
  arrive({ ok: true, frame: page, state: { ...now().state!, phase: 'ai' } })
  await settled()
  expect(now().state?.phase).toBe('human')
})

test('a lost lease is renewed for whoever watches, not for whoever acts', async () => {
  const { viewer, clock, next, now } = look()
  await viewer.open()
  next.frame = [refused('lease_expired')]
  await viewer.refresh()
  await settled()
  expect(now()).toMatchObject({ state: { leaseId: 'lease 2' }, error: undefined })
  // No time has passed since the first renewal, and the viewer renews by itself only once in ten
  // seconds, so this time the error stays.
  next.frame = [refused('lease_expired')]
  await viewer.refresh()
  expect(now().error).toBe('lease_expired')
  await viewer.reconnect()
  // Gets past those ten seconds, so that only the phase 'human' can prevent a renewal below.
  await clock.advance(10_000)
  await viewer.send(tap('start'), 'f1')
  next.frame = [refused('viewer_closed')]
  await viewer.refresh()
  expect(now()).toMatchObject({ error: 'viewer_closed', state: { phase: 'human' } })
})

test('what may still be held down in the page is let go of, as soon as the input under way has its answer', async () => {
  const { viewer, next, sent, now } = look({ phase: 'human' })
  await viewer.open()
  let answer = (_: Params) => {}
  next.input = [new Promise((resolve) => (answer = resolve))]
  void viewer.send(tap('start'), 'f1')
  // Kept as a promise: awaiting it here would never end, since it waits for the input whose answer
  // the test still holds.
  const reanchored = viewer.reanchor()
  await settled()
  expect(sent('open')).toHaveLength(1)
  answer({ ok: true })
  await reanchored
  expect(now().state?.leaseId).toBe('lease 2')
})

test('a hand-back that nobody confirms is asked for again, and ends with the lease', async () => {
  const { viewer, next, sent, now, host } = look({ phase: 'human' })
  await viewer.open()
  // The first reply is an answer without confirmation, which counts as a lost connection; the
  // second says the lease is gone.
  next.complete = [{ ok: true, completed: false }, refused('lease_expired')]
  expect(await viewer.complete()).toBe(false)
  expect(now()).toMatchObject({ completing: true, error: 'connection' })
  // Does nothing while a hand-back is pending and the lease may still hold. Only after
  // 'lease_expired' does reconnect open again and learn from the reported phase that the browser
  // was given back.
  await viewer.reconnect()
  expect(sent('open')).toHaveLength(1)
  expect(await viewer.complete()).toBe(false)
  // Both attempts carry one completionId, so the computer can recognise the repeat.
  expect(new Set(sent('complete').map(({ completionId }) => completionId)).size).toBe(1)
  host.phase = 'ai'
  await viewer.reconnect()
  expect(now()).toMatchObject({ completing: false, error: undefined, state: { phase: 'ai' } })
})

test('a computer that is back is asked again, also for a hand-back', async () => {
  const { viewer, next, sent, now } = look({ phase: 'human' })
  next.open = [cut]
  await viewer.open()
  expect(now().error).toBe('connection')
  viewer.computerIsBack()
  await vi.waitFor(() => expect(now()).toMatchObject({ error: undefined, busy: false }))
  next.complete = [cut]
  await viewer.complete()
  viewer.computerIsBack()
  await vi.waitFor(() => expect(now()).toMatchObject({ completing: false, state: { phase: 'ai' } }))
  // The repeat is the same command down to its completionId; a new id would make it a different
  // hand-back.
  expect(sent('complete')[1]).toEqual(sent('complete')[0])
})

test('what got lost while the computer was away is asked for again after its return', async () => {
  const { viewer, next, now } = look()
  let lose = (_: Error) => {}
  next.open = [new Promise((_, reject) => (lose = reject))]
  const opening = viewer.open()
  // Comes while the opening is still unanswered, when there is no error to act on yet. The check
  // waits until the opening has failed and then reconnects.
  viewer.computerIsBack()
  lose(cut)
  await opening
  await vi.waitFor(() => expect(now()).toMatchObject({ error: undefined, state: { phase: 'ai' } }))
})

test('a hand-back whose answer was lost is asked for again by itself, and ends the visit', async () => {
  const { viewer, clock, next, sent, now } = look({ phase: 'human' })
  await viewer.open()
  const stop = keepLooking(viewer, clock)
  // handBack uses up the first lost answer, the repeats started by keepLooking the second, and the
  // next attempt meets the usual confirmation.
  next.complete = [cut, cut]
  await viewer.handBack()
  expect(now()).toMatchObject({ completing: true, completed: false })
  await clock.advance(3000)
  expect(now()).toMatchObject({ completing: false, completed: true, error: undefined })
  expect(new Set(sent('complete').map(({ completionId }) => completionId)).size).toBe(1)
  stop()
})

test('a hand-back that comes too late says so', async () => {
  const { viewer, next, now, host } = look({ phase: 'human' })
  await viewer.open()
  host.phase = 'ai'
  next.complete = [refused('not_controlling')]
  // False means not confirmed by this call; the viewer still moves to phase 'ai', since the
  // computer has said that the phone isn't in control.
  expect(await viewer.complete()).toBe(false)
  expect(now()).toMatchObject({ completing: false, refusal: 'not_controlling', state: { phase: 'ai' } })
})

test('nobody who looks elsewhere touches the page, but a finger may still leave it', async () => {
  const { viewer, sent, now } = look()
  await viewer.open()
  await viewer.send(tap('start'), 'f1')
  viewer.suspend()
  // Without the end of the gesture the finger would stay down in the page, so `end` and `cancel`
  // pass even while suspended.
  expect(await viewer.send(tap('end'), 'f1')).toBe('sent')
  expect(await viewer.send(tap('start'), 'f1')).toBe('not_sent')
  viewer.resume()
  await vi.waitFor(() => expect(sent('open')).toHaveLength(2))
  await vi.waitFor(() => expect(now().busy).toBe(false))
  // Coming back reuses the request name, so the lease stays the same and isn't replaced.
  expect(sent('open')[1]).toEqual(sent('open')[0])
  expect(now()).toMatchObject({ suspended: false, state: { leaseId: 'lease 1' } })
})

test('a browser that answers after somebody has left is given back', async () => {
  const { viewer, next, calls } = look()
  let answer = (_: Params) => {}
  next.open = [new Promise((resolve) => (answer = resolve))]
  void viewer.open()
  viewer.dispose()
  // The late state is still adopted, because the release takes its lease from there. No picture is
  // fetched for a closed viewer, which leaves just the two calls.
  answer({ ok: true, state: { viewerId: 'v', leaseId: 'late', generation: 1, phase: 'ai' } })
  await settled()
  expect(calls.at(-1)).toMatchObject(['release', { leaseId: 'late' }])
  expect(calls).toHaveLength(2)
})

test('a live picture takes over from single ones, and they from it', async () => {
  const { viewer, sent, videos, now } = look({ videoSupported: true })
  await viewer.open()
  const video = videos[0]!
  video.isActive = true
  // A frame of the live picture carries no image data; the reader lets that pass here and sets
  // dataUrl to an empty string.
  video.frame(video.readFrame({ ...page, frameId: 'live', dataUrl: undefined })!)
  expect(now().frame).toMatchObject({ frameId: 'live', dataUrl: '' })
  await viewer.refresh()
  // The one request is from the opening: while the video is active, refresh takes its current
  // frame instead.
  expect(sent('frame')).toHaveLength(1)

  video.isActive = false
  video.fallback()
  expect(video.isStopped).toBe(true)
  // The still image of the video fills the gap under the same frameId until the single picture f2
  // arrives.
  expect(now().frame).toMatchObject({ frameId: 'live', dataUrl: expect.stringContaining('jpeg') })
  await settled()
  expect(now()).toMatchObject({ video: undefined, frame: { frameId: 'f2' } })
  // A video is tried once for each lease, so only reconnect with its new lease creates a second
  // one.
  expect(videos).toHaveLength(1)
  await viewer.reconnect()
  expect(videos).toHaveLength(2)
})

test('after a failure it looks again by itself, three times', async () => {
  const { viewer, clock, next, sent, now } = look()
  await viewer.open()
  const stop = keepLooking(viewer, clock)
  // Eight failures cover the five refreshes here and the three looks that follow by themselves, so
  // the ninth request succeeds and clears the error.
  next.frame = Array.from({ length: 8 }, () => cut)
  // Four failures in a row are tolerated silently; the fifth publishes 'connection'.
  for (let time = 0; time < 5; time++) await viewer.refresh()
  expect(now().error).toBe('connection')
  await clock.advance(60_000)
  expect(sent('frame')).toHaveLength(1 + 5 + 3)
  await viewer.refresh()
  expect(now().error).toBeUndefined()
  stop()
  // After stop no timer may be left waiting on the clock.
  expect(clock.pending).toBe(0)
})
