/*
 * Plays scrolling, growth and touch against `ThreadPosition` without a browser. A plain object
 * holds the three sizes; `scrollTo` reports each real move as a scroll event would, and `grow`
 * reports a new size. Most tests then compare the distance to the end, which is 0 while the thread
 * follows. The clock stands still unless a test moves it, so gestures, glides and unfolding last
 * until then.
 */
import { expect, test } from 'vitest'
import { type Scroller, ThreadPosition } from './ThreadPosition.ts'

/** A thread of 2000 px in a box of 600, read at its end; the app and the browser scroll it. */
function thread(hasEnd = () => true) {
  const box = { scrollTop: 1400, scrollHeight: 2000, clientHeight: 600 }
  const it = { time: 10_000 }
  const position = new ThreadPosition(() => it.time, undefined, hasEnd)
  const scrollTo = (top: number) => {
    // Like a browser, it stops at both ends and reports nothing when the place stays the same.
    // With 2000 px in a box of 600 the last place is 1400.
    const place = Math.min(Math.max(0, top), box.scrollHeight - box.clientHeight)
    if (place === box.scrollTop) return
    box.scrollTop = place
    position.updateStickToBottom()
  }
  // `Object.assign` returns `box` itself, so a test that changes `box` changes what the position
  // reads. `behavior` is ignored: a smooth scroll arrives at once.
  const scroller: Scroller = Object.assign(box, { scrollTo: ({ top }: { top: number }) => scrollTo(top) })
  position.attach(scroller)
  position.resized()
  // Records the sizes at the start. Without them the first scroll would seem to come with a change
  // of size, and not from a hand.
  position.updateStickToBottom()
  const grow = (px: number) => {
    box.scrollHeight += px
    position.resized()
  }
  const toEnd = () => box.scrollHeight - box.clientHeight - box.scrollTop
  return { it, box, position, scrollTo, grow, toEnd }
}

test('a field in the thread stays where somebody writes in it', () => {
  const { box, grow, position, toEnd } = thread()
  let isWriting = true
  position.attach(box as unknown as Scroller, undefined, () => isWriting)
  grow(20)
  grow(300)
  position.glideToEnd()
  expect(toEnd()).toBe(320)
  // The thread counts as away by now, so it doesn't return when the writing ends: 320 + 10 = 330.
  isWriting = false
  grow(10)
  expect(toEnd()).toBe(330)
  expect(position.snapshot()).toEqual({ away: true, canJump: true })
})

test('at its end the thread follows what comes in', () => {
  const { grow, toEnd } = thread()
  grow(300)
  expect(toEnd()).toBe(0)
})

test('while others follow the last row, nothing carries the reader past them', () => {
  let hasEnd = false
  const { grow, position, scrollTo, toEnd } = thread(() => hasEnd)
  grow(300)
  expect(toEnd()).toBe(300)
  scrollTo(1700)
  grow(300)
  expect(toEnd()).toBe(300)
  hasEnd = true
  // A true `hasEnd` alone changes nothing; the reader has to arrive at the end, here 2600 - 600 =
  // 2000.
  scrollTo(2000)
  grow(300)
  expect([toEnd(), position.isFollowing]).toEqual([0, true])
})

test.each<[string, (t: ReturnType<typeof thread>) => void]>([
  [
    'a wheel',
    ({ position, scrollTo }) => {
      // The gesture is told before the scroll that it causes, and alone marks the reader as away.
      position.moved(true)
      scrollTo(1300)
    },
  ],
  [
    'a finger',
    ({ position, scrollTo }) => {
      position.touchStarted()
      position.moved(true)
      scrollTo(1300)
      position.touchEnded()
    },
  ],
  ['the scroll bar or the keys', ({ scrollTo }) => scrollTo(1300)],
])('%s takes the reader away, until they come back to the end', (_, move) => {
  const t = thread()
  move(t)
  t.grow(300)
  expect(t.toEnd()).toBe(400)
  expect(t.position.snapshot()).toEqual({ away: true, canJump: true })

  t.position.scrollToBottom()
  t.grow(50)
  expect(t.toEnd()).toBe(0)
  expect(t.position.snapshot()).toEqual({ away: false, canJump: false })
})

test('a new row that pushes one of its size out at the top takes nobody away', () => {
  const { position, scrollTo, grow, toEnd } = thread()
  // Without this call a move of 80 px at unchanged sizes would pass for the scroll bar, as in the
  // test above.
  position.rearranged()
  scrollTo(1320)
  expect(toEnd()).toBe(0)
  grow(300)
  expect(toEnd()).toBe(0)
})

test('under a resting finger nothing moves; what came in shows when it is lifted', () => {
  const { position, grow, toEnd } = thread()
  position.touchStarted()
  grow(100)
  expect(toEnd()).toBe(100)
  // The thread grew by 100 px under the finger and was followed before, so lifting it makes up for
  // the missed scroll.
  position.touchEnded()
  expect(toEnd()).toBe(0)
})

test('what the reader unfolds at the end is read from its beginning', () => {
  const { it, box, position, grow, toEnd } = thread()
  position.unfolded()
  grow(50)
  expect(toEnd()).toBe(50)
  grow(900)
  // The 950 px unfolded so far reach beyond the zone in which the end is followed, so the reader
  // is away, and stays so after the 600 ms for unfolding.
  expect([box.scrollTop, position.snapshot().away]).toEqual([1400, true])
  it.time += 1000
  grow(100)
  expect(box.scrollTop).toBe(1400)
})

test('after something small was unfolded, the thread goes on following', () => {
  const { it, position, grow, toEnd } = thread()
  position.unfolded()
  grow(50)
  it.time += 1000
  grow(50)
  expect(toEnd()).toBe(0)
})

test('older messages that come in above leave what is in sight where it is', () => {
  const { box, position, scrollTo, grow, toEnd } = thread()
  position.moved(true)
  scrollTo(0)
  // The distance from the top to the end of the content, 2000, is noted before the growth;
  // afterwards 3500 - 2000 gives 1500.
  position.holdPlace()
  grow(1500)
  expect([box.scrollTop, toEnd()]).toEqual([1500, 1400])
})

test('a hidden thread keeps its place', () => {
  const { box, position, grow } = thread()
  // A box without height is hidden: scrolls and sizes are ignored, so the 0 below isn't taken for
  // the reader's place.
  box.clientHeight = 0
  box.scrollTop = 0
  position.updateStickToBottom()
  grow(100)
  box.clientHeight = 600
  position.resized()
  expect(box.scrollTop).toBe(1500)
})

/** A row that begins at 1200 px, and moves with whatever changes above it. */
function threadWithRow() {
  const t = thread()
  const row = { top: 1200 }
  t.position.attach(t.box as unknown as Scroller, {
    firstVisibleSeqAnchor: () => ({ seq: 7, offset: row.top - t.box.scrollTop }),
    offsetOf: () => row.top - t.box.scrollTop,
  })
  const growAbove = (px: number) => {
    // The row moves first, because `grow` makes the position compare the row's offset with the one
    // it kept.
    row.top += px
    t.grow(px)
  }
  return { ...t, growAbove, offset: () => row.top - t.box.scrollTop }
}

test('a picture that loads late above moves nothing that the reader looks at', () => {
  const { growAbove, grow, offset, position, scrollTo } = threadWithRow()
  position.moved(true)
  scrollTo(1100)
  // The row was kept at 1200 - 1100 = 100; it drifts to 400, and scrolling 300 further brings it
  // back.
  growAbove(300)
  grow(200)
  expect(offset()).toBe(100)
})

test('a frozen thread stays, also at its end; thawed there it follows again', () => {
  const { growAbove, grow, offset, position, scrollTo, toEnd, it } = threadWithRow()
  position.freeze(7)
  growAbove(40)
  grow(300)
  expect([offset(), toEnd()]).toEqual([-200, 300])
  scrollTo(9999)
  grow(100)
  expect(toEnd()).toBe(100)
  // Thawing leaves the reader away; only the scroll to the end below makes the thread follow
  // again.
  position.thaw(7)
  it.time += 1000
  scrollTo(9999)
  grow(100)
  expect(toEnd()).toBe(0)
})

test('the reader is led to a row, which then stays in place', () => {
  const { growAbove, offset, position } = threadWithRow()
  position.showRow(7)
  // The row begins at 0.4 of the box's height: 600 × 0.4 = 240.
  expect(offset()).toBe(240)
  growAbove(500)
  expect([offset(), position.snapshot().away]).toEqual([240, true])
})

test('whoever is led to one of the last rows of a longer thread goes along with its end', () => {
  const { box, grow, position, toEnd } = threadWithRow()
  // The row would need 960, but the scroll ends at 900, where the thread already is. So no scroll
  // is reported, and `showRow` itself has to notice the end.
  Object.assign(box, { scrollTop: 900, scrollHeight: 1500 })
  position.showRow(7)
  grow(100)
  expect([toEnd(), position.snapshot().away]).toEqual([0, false])
})

test('whoever is led to a row of a short thread has its end in sight, until something below the row grows', () => {
  const { box, grow, growAbove, offset, position, toEnd } = threadWithRow()
  const showRow = () => {
    // Content as high as the box leaves nothing to scroll: the end is in sight, yet the row is
    // still kept in place.
    Object.assign(box, { scrollTop: 0, scrollHeight: 600 })
    position.showRow(7)
    expect(position.snapshot().away).toBe(false)
  }
  showRow()
  const before = offset()
  growAbove(50)
  grow(20)
  expect([offset(), position.snapshot().away]).toEqual([before, false])
  grow(300)
  expect([offset(), position.snapshot().away]).toEqual([before, true])
  showRow()
  // With the row let go, the same growth of 300 px is followed to the end.
  position.releaseRow()
  grow(300)
  expect([toEnd(), position.snapshot().away]).toEqual([0, false])
})

test('what slides into sight isn’t cut short', () => {
  const { grow, it, position, toEnd } = thread()
  position.glideToEnd()
  grow(50)
  expect(toEnd()).toBe(50)
  // The glide is protected for 300 ms; 320 ms later the next growth scrolls to the end again.
  it.time += 320
  grow(50)
  expect(toEnd()).toBe(0)
})
