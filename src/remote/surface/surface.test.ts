/*
 * Checks how inputs reach a page, how fingers become inputs, how often pictures are asked for and
 * how a frame from outside is read. The classes run against plain functions that record what they
 * get, and on a clock that moves only when a test advances it. So a test first adds inputs or
 * moves fingers, then advances the clock to let promises and timers run, and only then looks at
 * what was recorded. The queue tests share one set of helpers and the finger tests another, built
 * anew for each test.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { type BrowserFrame, readBrowserFrame } from './browserFrame.ts'
import type { BrowserInputResult, DirectInput, EditInput, WheelTurn } from './browserInput.ts'
import { FramePoller } from './FramePoller.ts'
import { InputQueue } from './InputQueue.ts'
import { PagePointers } from './PagePointers.ts'

const field = { kind: 'text', x: 0, y: 0, width: 0.5, height: 0.1 }
/**
 * The id of the picture names the focused field, so a test can tell from it which picture typed
 * text was sent with.
 */
const frameWith = (focusedTargetId?: string): BrowserFrame => ({
  frameId: `focus ${focusedTargetId}`,
  url: 'https://example.org/',
  width: 800,
  height: 600,
  dataUrl: 'data:image/png;base64,AA==',
  inputTargets: [
    { ...field, id: 'name' },
    { ...field, id: 'code' },
  ],
  ...(focusedTargetId && { focusedTargetId }),
})

const touch = (phase: DirectInput['phase'], x = 0.5, interactionId = 'g') =>
  ({ type: 'direct', interactionId, pointer: 'touch', phase, x, y: 0.5 }) as const
const wheel = (dy: number) => ({ type: 'wheel', x: 0.5, y: 0.5, dx: 0, dy }) as const
const insert = (text: string, targetId = 'name') =>
  ({ type: 'edit', targetId, action: 'insert', text }) as const
const key = (key: 'Tab' | 'Backspace') => ({ type: 'edit', targetId: 'name', action: 'key', key }) as const

/** A page that takes everything at once, unless a test holds it back or has it answer otherwise. */
function openQueue() {
  const clock = new ManualClock()
  const sent: [DirectInput | EditInput | WheelTurn, string][] = []
  const page = {
    focused: 'name' as string | undefined,
    answers: [] as (BrowserInputResult | Promise<BrowserInputResult>)[],
  }
  const take = async (input: DirectInput | EditInput | WheelTurn, frameId: string) => {
    sent.push([input, frameId])
    // An answer may be a promise that a test settles later, which keeps the queue waiting. Once
    // the list is empty, everything counts as sent.
    return (await page.answers.shift()) ?? 'sent'
  }
  const refresh = vi.fn(async (): Promise<BrowserFrame | undefined> => frameWith(page.focused))
  const release = vi.fn()
  const onFocusMoved = vi.fn()
  const queue = new InputQueue({ page: { send: take, wheel: take }, refresh, release, onFocusMoved, clock })
  /** From now on every answer takes so long. */
  const slowDown = (ms: number) => {
    const onTheWay = <Answer>(answer: Answer) =>
      new Promise<Answer>((resolve) => clock.after(ms, () => resolve(answer)))
    refresh.mockImplementation(() => onTheWay(frameWith('name')))
    // This replaces the method on the present array only, so a test must not assign new answers
    // after slowing down. Typing then takes two trips, one for the picture and one for the input:
    // 2 × 150 = 300 ms.
    page.answers.shift = () => onTheWay('sent')
  }
  return { queue, clock, sent, page, refresh, release, onFocusMoved, slowDown, now: queue.snapshot }
}

describe('what is done to the page', () => {
  test('goes one after the other; of the moves in between only the last is left, and the wheel adds up', async () => {
    const { queue, clock, sent, page, now } = openQueue()
    let arrive = (_: BrowserInputResult) => {}
    // The executor runs at once, so the resolver is already in place when the test calls it.
    page.answers = [new Promise((resolve) => (arrive = resolve))]
    queue.add(touch('start'), 'f1')
    // The start has already left the waiting list, so the three moves meet there and each replaces
    // the one before.
    for (const x of [0.6, 0.7, 0.8]) queue.add(touch('move', x), 'f1')
    queue.add(touch('end', 0.8), 'f1')
    // Together 3000, which the queue cuts to its limit of 2000.
    for (const dy of [1500, 1500]) queue.add(wheel(dy), 'f2')
    await clock.advance(0)
    expect(sent).toHaveLength(1)
    expect(now().isBusy).toBe(true)
    arrive('sent')
    await clock.advance(0)
    expect(sent).toEqual([
      [touch('start'), 'f1'],
      [touch('move', 0.8), 'f1'],
      [touch('end', 0.8), 'f1'],
      [wheel(2000), 'f2'],
    ])
    expect(now().isBusy).toBe(false)
  })

  // After the input and its answer come the notice, whether the queue stays halted, and whether
  // the browser is given back. An unconfirmed wheel halts without a release, since it holds
  // nothing down. A declined tap halts only until a fresh picture has come, and here one comes at
  // once.
  test.each<[string, DirectInput | WheelTurn, BrowserInputResult, string, boolean, boolean]>([
    ['a tap for an old picture', touch('start'), 'not_sent', 'stale', false, false],
    ['a wheel that was too late', wheel(9), 'not_sent', 'stale', false, false],
    ['a drag that broke off', touch('move'), 'not_sent', 'stale', true, true],
    ['a tap that nobody confirms', touch('start'), 'uncertain', 'uncertain', true, true],
    ['a wheel that nobody confirms', wheel(9), 'uncertain', 'uncertain', true, false],
    ['a tap that was declined', touch('start'), 'rejected', 'stale', false, false],
  ])('%s', async (_, input, result, notice, isHalted, isReleased) => {
    const { queue, clock, sent, page, release, now } = openQueue()
    page.answers = [result]
    queue.add(input, 'f1')
    // The end belongs to the gesture that fails, or to one whose start never reached the page, so
    // it must be dropped in every row.
    queue.add(touch('end'), 'f1')
    await clock.advance(0)
    expect(sent).toHaveLength(1)
    expect(now()).toMatchObject({ notice, isHalted, isBusy: false })
    expect(release).toHaveBeenCalledTimes(isReleased ? 1 : 0)
    queue.add(touch('start', 0.5, 'next'), 'f2')
    await clock.advance(0)
    expect(sent).toHaveLength(isHalted ? 1 : 2)
  })

  test('a refused letter or scroll takes no gesture apart', async () => {
    const { queue, clock, sent, page, now } = openQueue()
    // Holds the answer back until the second input waits behind the first, then refuses the first.
    // It returns what the page still got after that.
    const refuse = async (input: EditInput | WheelTurn, meanwhile: DirectInput) => {
      sent.length = 0
      let answer = (_: BrowserInputResult) => {}
      page.answers = [new Promise((resolve) => (answer = resolve))]
      queue.add(input, 'f1')
      queue.add(meanwhile, 'f1')
      await clock.advance(0)
      answer('not_sent')
      await clock.advance(0)
      queue.add(touch('end'), 'f1')
      await clock.advance(0)
      return sent.slice(1).map(([input]) => input)
    }
    // The start was dropped along with the refused wheel, so the page never heard of this gesture
    // and its end is ignored too.
    expect(await refuse(wheel(9), touch('start'))).toEqual([])
    queue.add(touch('start', 0.5, 'next'), 'f1')
    await clock.advance(0)
    // Here the page already holds the gesture down. Its end has to survive the refusal, or the
    // finger would stay on the page.
    expect(await refuse(insert('a'), touch('end', 0.5, 'next'))).toEqual([touch('end', 0.5, 'next')])
    expect(now()).toMatchObject({ isHalted: false })
  })

  test('two fingers scroll a slow page as far as they go', async () => {
    const { queue, clock, sent, slowDown, now } = openQueue()
    slowDown(60)
    for (let turn = 0; turn < 120; turn++) {
      // The picture changes every four turns, yet the turns still merge, and the merged one keeps
      // the newest place and picture. Unmerged, they would come every 17 ms and leave every 60 ms,
      // and soon more than 32 would wait.
      queue.add({ ...wheel(2), y: turn / 120 }, `f${Math.floor(turn / 4)}`)
      await clock.advance(1000 / 60)
    }
    await clock.advance(200)
    const turns = sent.map(([input]) => (input.type === 'wheel' ? input.dy : 0))
    expect(turns.reduce((sum, dy) => sum + dy)).toBe(240)
    expect(sent.at(-1)).toEqual([expect.objectContaining({ y: 119 / 120 }), 'f29'])
    expect(now()).toMatchObject({ isHalted: false, isBusy: false })
  })

  test('a pasted text that is too long is refused as a whole, and the next one goes', async () => {
    const { queue, clock, sent, release, now } = openQueue()
    queue.add(insert('字'.repeat(4001)))
    expect([now(), release.mock.calls]).toEqual([{ isHalted: false, isBusy: false, notice: 'tooLong' }, []])
    queue.add(insert('字'.repeat(4000)))
    await clock.advance(100)
    expect(sent).toHaveLength(1)
  })

  test('too much of it ends the input', async () => {
    const { queue, page, release, now } = openQueue()
    page.answers = [new Promise(() => {})]
    // The first start is on its way and never answered. The other 33 belong to different gestures,
    // so none merge, and the last one exceeds the limit of 32.
    for (let gesture = 0; gesture < 34; gesture++) queue.add(touch('start', 0.5, `g${gesture}`), 'f1')
    expect(now()).toMatchObject({ isHalted: true, notice: 'uncertain' })
    expect(release).toHaveBeenCalledOnce()
  })
})

describe('what is typed', () => {
  test('waits until the page has turned to the field', async () => {
    const { queue, clock, sent, page } = openQueue()
    page.focused = undefined
    queue.add(insert('a'))
    queue.add(insert('b'))
    // Well within the 1500 ms that the queue waits for the focus. It looks again every 66 ms, so
    // the 100 ms further down are enough for one more look.
    await clock.advance(500)
    expect(sent).toEqual([])
    page.focused = 'name'
    await clock.advance(100)
    expect(sent).toEqual([
      [insert('a'), 'focus name'],
      [insert('b'), 'focus name'],
    ])
  })

  test('arrives whole, however slow the way and quick the fingers are', async () => {
    const { queue, clock, sent, slowDown, now } = openQueue()
    slowDown(150)
    const text = 'the quick brown fox jumps over the lazy dog, twelve times now'
    for (const letter of text) {
      queue.add(insert(letter))
      // A trip takes 300 ms, so about three letters gather meanwhile and travel as one text. Sent
      // singly, most of the 61 letters would pile up beyond the limit and halt the queue.
      await clock.advance(100)
    }
    await clock.advance(2000)
    expect(
      sent.map(([input]) => (input.type === 'edit' && input.action === 'insert' ? input.text : '')).join(''),
    ).toBe(text)
    expect(now()).toMatchObject({ isHalted: false, isBusy: false })
  })

  test('a key that is held down outruns no slow page, and ends soon after it is let go', async () => {
    const { queue, clock, sent, slowDown, now } = openQueue()
    slowDown(150)
    for (let press = 0; press < 100; press++) {
      // Equal keys don't merge. Once eight wait, further repeats are dropped instead of filling
      // the queue.
      queue.add(key('Backspace'))
      await clock.advance(33)
    }
    const done = sent.length
    expect(done).toBeGreaterThan(8)
    await clock.advance(3000)
    // At most eight are waiting and one is under way, which makes nine, and 9 × 300 = 2700 ms fit
    // into the time given.
    expect(sent.length - done).toBeLessThan(10)
    expect(now()).toMatchObject({ isHalted: false, isBusy: false })
  })

  test('never goes into another field', async () => {
    const { queue, clock, sent, page, now } = openQueue()
    page.focused = 'code'
    queue.add(insert('a'))
    await clock.advance(2000)
    expect(sent).toEqual([])
    // Nothing was sent, so the queue gives up on this text after 1500 ms but goes on taking
    // inputs.
    expect(now()).toMatchObject({ notice: 'uncertain', isHalted: false })
  })

  test('follows the Tab key', async () => {
    const { queue, clock, sent, page, onFocusMoved } = openQueue()
    queue.add(key('Tab'))
    queue.add(insert('42'))
    await clock.advance(200)
    // The text waits behind the Tab key until a picture shows the focus in another known field.
    // Only then is it given that field's id.
    expect(sent).toHaveLength(1)
    page.focused = 'code'
    await clock.advance(100)
    expect(onFocusMoved).toHaveBeenCalledExactlyOnceWith('code')
    expect(sent.at(-1)).toEqual([insert('42', 'code'), 'focus code'])
  })
})

describe('fingers', () => {
  /** A picture of 400 x 300 that fills its window. */
  function openPointers(holdsTouch = false) {
    const added: (DirectInput | WheelTurn)[] = []
    const zoom = vi.fn()
    const clock = new ManualClock()
    const pointers = new PagePointers({
      add: (input) => added.push(input),
      frameId: () => 'f1',
      // Parts of the picture: x = 100 becomes 100 / 400 = 0.25.
      place: ({ x, y }) => ({ x: x / 400, y: y / 300 }),
      view: () => ({ zoom: 1, scrollLeft: 0, scrollTop: 0, width: 400, imageWidth: 400, imageLeft: 0 }),
      zoom,
      randomId: () => 'g',
      holdsTouch: () => holdsTouch,
      clock,
    })
    const phases = () => added.map((input) => (input.type === 'direct' ? input.phase : 'wheel'))
    return { pointers, added, phases, zoom, clock }
  }

  test('one taps and drags', () => {
    const { pointers, added } = openPointers()
    pointers.down(1, { x: 100, y: 150 }, 'touch')
    pointers.move(1, { x: 200, y: 150 })
    pointers.up(1)
    expect(added).toEqual([touch('start', 0.25), touch('move'), touch('end')])
  })

  test('a touch that takes the page over waits for a second finger, and a tap is none the later', async () => {
    const { pointers, phases, clock } = openPointers(true)
    pointers.down(1, { x: 150, y: 100 }, 'touch')
    pointers.down(2, { x: 250, y: 100 }, 'touch')
    pointers.up(1)
    pointers.up(2)
    // Longer than the 250 ms for which a touch is held, so a forgotten timer would show up here as
    // a start.
    await clock.advance(300)
    expect(phases()).toEqual([])
    pointers.down(3, { x: 150, y: 100 }, 'touch')
    // Five pixels are below the ten that begin a drag, so no move is told. Lifting the finger
    // sends the held start first and then the end, without any wait.
    pointers.move(3, { x: 155, y: 100 })
    pointers.up(3)
    expect(phases()).toEqual(['start', 'end'])
    pointers.down(4, { x: 150, y: 100 }, 'touch')
    await clock.advance(250)
    expect(phases()).toEqual(['start', 'end', 'start'])
    pointers.cancel()
    expect(phases().at(-1)).toBe('cancel')
  })

  test('two apart enlarge the picture around them, and the page hears of no tap', () => {
    const { pointers, phases, zoom } = openPointers()
    pointers.down(1, { x: 150, y: 100 }, 'touch')
    pointers.down(2, { x: 250, y: 100 }, 'touch')
    pointers.move(1, { x: 100, y: 100 })
    pointers.move(2, { x: 300, y: 100 })
    // The distance grows from 100 to 200, so the zoom is 2. The centre stays at (200, 100), and
    // keeping that point in place takes 200 × 2 - 200 = 200 across and 100 × 2 - 100 = 100 down.
    expect(zoom).toHaveBeenLastCalledWith({ zoom: 2, scrollLeft: 200, scrollTop: 100 })
    pointers.up(1)
    // The finger that is left neither drags nor pinches: the pair is gone, and no gesture begins
    // until all are up.
    pointers.move(2, { x: 350, y: 200 })
    pointers.up(2)
    expect(phases()).toEqual(['start', 'cancel'])
  })

  test('one of two that rests holds nothing up, and what moved last counts', async () => {
    const { pointers, zoom, clock } = openPointers()
    const pinch = (x: number) => {
      pointers.down(1, { x: 150, y: 100 }, 'touch')
      pointers.down(2, { x: 250, y: 100 }, 'touch')
      pointers.move(2, { x, y: 100 })
    }
    const lift = () => {
      pointers.up(2)
      pointers.up(1)
    }
    pinch(350)
    // No time has passed since the move, so it is the lifting that brings out the last distance,
    // 200 / 100 = 2.
    lift()
    expect(zoom).toHaveBeenLastCalledWith(expect.objectContaining({ zoom: 2 }))
    pinch(300)
    // The first finger rests at 150. After this wait the move counts without it: (300 - 150) / 100
    // = 1.5. Once the pinch is under way, 32 ms are enough.
    await clock.advance(120)
    expect(zoom).toHaveBeenLastCalledWith(expect.objectContaining({ zoom: 1.5 }))
    pointers.move(2, { x: 320, y: 100 })
    await clock.advance(32)
    expect(zoom).toHaveBeenLastCalledWith(expect.objectContaining({ zoom: 1.7 }))
    pointers.move(2, { x: 350, y: 100 })
    pointers.cancel()
    lift()
    await clock.advance(200)
    // One call for each zoom checked above. The move to 350 was cancelled before it was looked at,
    // and neither lifting nor time brings it back.
    expect(zoom).toHaveBeenCalledTimes(3)
  })

  test('two together scroll the page', () => {
    const { pointers, added, phases, zoom } = openPointers()
    pointers.down(1, { x: 150, y: 200 }, 'touch')
    pointers.down(2, { x: 250, y: 200 }, 'touch')
    pointers.move(1, { x: 150, y: 160 })
    pointers.move(2, { x: 250, y: 160 })
    expect(phases()).toEqual(['start', 'cancel', 'wheel'])
    // The fingers went up from 200 to 160, which scrolls the page down by 40. Both moves together
    // make one turn of the wheel.
    expect(added.at(-1)).toMatchObject({ dx: 0, dy: 40 })
    expect(zoom).not.toHaveBeenCalled()
  })
})

test('pictures are asked for often while something happens, and rarely after that', async () => {
  const clock = new ManualClock()
  const refresh = vi.fn(async (): Promise<BrowserFrame | undefined> => frameWith())
  const poller = new FramePoller(refresh, clock)
  const during = async (ms: number) => {
    refresh.mockClear()
    await clock.advance(ms)
    return refresh.mock.calls.length
  }
  poller.start()
  expect(await during(1000)).toBeGreaterThan(13)
  // Lets the lively stretch run out, so that the next count sees the calm pace alone: 3500 / 350 =
  // 10.
  await during(2000)
  expect(await during(3500)).toBe(10)
  poller.touched()
  expect(await during(1000)).toBeGreaterThan(13)
  refresh.mockResolvedValue(undefined)
  // The pauses grow by 250 ms with each failure, and 250 + 500 + 750 + 1000 = 2500 ms fit in here.
  // After that they stay at 1000 ms, hence four reads in 4000.
  await during(3000)
  expect(await during(4000)).toBe(4)
  poller.stop()
  expect(await during(5000)).toBe(0)
})

test('a frame from outside is read with care', () => {
  // Rows that can't be read, one null and one without a place, are left out while the frame itself
  // stays.
  const whole = { ...frameWith('name'), inputTargets: [{ ...field, id: 'a' }, null, { id: 'b' }] }
  expect(readBrowserFrame(whole)?.inputTargets.map(({ id }) => id)).toEqual(['a'])
  for (const broken of [
    null,
    { ...whole, frameId: 7 },
    { ...whole, width: 0 },
    { ...whole, dataUrl: 'data:image/svg+xml,<svg/>' },
  ])
    expect(readBrowserFrame(broken)).toBeUndefined()
})

test.each([
  [
    'the same page, whose search writes itself into the address',
    'https://example.org/?q=a',
    ['name', 'code'],
  ],
  ['another page', 'https://example.org/next', []],
])('a frame that tells of no fields has those of the one before on %s', (_, url, ids) => {
  // The key must be missing altogether: an empty list would count as an answer and leave the frame
  // without fields.
  const { inputTargets: _untold, ...frame } = frameWith()
  expect(readBrowserFrame({ ...frame, url }, frameWith())?.inputTargets.map(({ id }) => id)).toEqual(ids)
})
