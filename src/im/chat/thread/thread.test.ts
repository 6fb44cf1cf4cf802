/*
 * Checks the parts of the thread that need no document: which items are drawn and where the unread
 * divider stands, which slice of the rows the window shows, how fast the drawn rows catch up, and
 * when the clock for expiring media speaks. Rows are made from their places alone, so the expected
 * numbers can be read as places, or as indexes where `startIn` is asked.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { nextRows } from './atEase.ts'
import { MediaClock } from './MediaClock.ts'
import { ThreadWindow } from './ThreadWindow.ts'
import { threadItems } from './threadItems.ts'

const message = (seq: number, type = 'text'): ImMessage => ({
  seq,
  id: `m${seq}`,
  sender: 'lin',
  type,
  body: '',
  at: seq,
})
/**
 * Both ends are included: messages(5, 9) are five, and messages(-99, 0) a hundred that come before
 * place 1.
 */
const messages = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, at) => message(first + at))

/**
 * All places with a divider are listed, so a second one would be noticed. With all stacks open no
 * message is hidden.
 */
const dividers = (rows: readonly ImMessage[], start: number, firstUnread?: number) =>
  threadItems(rows, { start, firstUnread, openStacks: 'all' }).flatMap(({ isFirstUnread, message }) =>
    isFirstUnread ? message.seq : [],
  )

// A divider needs an unread message whose drawn predecessor was read. With 4 withdrawn, 5 follows
// 3 and gets it; from start 6 the predecessor is 6, itself unread. Where nothing precedes, only
// the very first unread message counts, so 5 gets none. A message on its way has place 0 and is
// never unread.
test.each<[string, readonly ImMessage[], number, number | undefined, number[]]>([
  ['before the first unread message', messages(1, 9), 0, 4, [4]],
  [
    'before the next one, where that was withdrawn',
    [message(3), message(4, 'revoke'), message(5)],
    0,
    4,
    [5],
  ],
  ['nowhere, while the first unread message isn’t drawn', messages(1, 9), 6, 4, []],
  ['nowhere, while the first unread message isn’t loaded', messages(5, 9), 0, 4, []],
  ['nowhere, where all was read', messages(1, 9), 0, undefined, []],
  ['not before a message on its way', [message(3), message(0)], 0, 4, []],
])('the unread divider stands %s', (_, rows, start, firstUnread, places) =>
  expect(dividers(rows, start, firstUnread)).toEqual(places),
)

/**
 * The place in the batch comes from `seq - 2`, so only the messages 2, 3 and 4 make up a whole
 * batch of three.
 */
const picture = (seq: number, batch: string): ImMessage => ({
  ...message(seq, 'file'),
  body: JSON.stringify({
    fileId: `f${seq}`,
    name: `${seq}.jpg`,
    size: 9,
    batch: { id: batch, i: seq - 2, n: 3 },
  }),
})

test('pictures that were sent together lie in one stack, which no start cuts in two', () => {
  // Start 3 points at the last picture, and the start moves back to the first one, at index 1. The
  // folded stack counts by its head, 2, which was read, so the divider stands before 5 although 3
  // and 4 are unread too.
  const rows = [message(1), picture(2, 'hike'), picture(3, 'hike'), picture(4, 'hike'), message(5)]
  const shown = (openStacks: 'all' | Set<string>) =>
    threadItems(rows, { start: 3, firstUnread: 3, openStacks }).map(({ isFirstUnread, message, stack }) => [
      message.seq,
      stack?.length,
      isFirstUnread,
    ])
  expect(shown(new Set())).toEqual([
    [2, 3, false],
    [5, undefined, true],
  ])
  expect(shown(new Set(['hike'])).map(([seq]) => seq)).toEqual([2, 3, 4, 5])
  expect(shown('all').map(([seq]) => seq)).toEqual([2, 3, 4, 5])
})

test('a long thread opens with its newest messages; what is drawn stays when others come in', () => {
  // Of 200 rows the last 14 are drawn, from place 187. Widening adds 50, and revealing 50 leaves
  // 14 rows before it, hence 36. Place 190 is drawn already and changes nothing.
  const drawn = new ThreadWindow(14)
  const rows = messages(1, 200)
  const first = (all = rows) => all[drawn.startIn(all)]!.seq
  expect(first()).toBe(187)
  drawn.widen(rows)
  expect(first()).toBe(137)
  expect(first(messages(1, 260))).toBe(137)
  drawn.reveal(rows, 50)
  expect(first()).toBe(36)
  drawn.reveal(rows, 190)
  expect(first()).toBe(36)
})

test('older messages that are loaded are drawn, once everything is', () => {
  const drawn = new ThreadWindow(14)
  // All 50 loaded rows are drawn now, and that must still hold when 50 older ones come before
  // them.
  drawn.widen(messages(51, 100))
  expect(drawn.startIn(messages(1, 100))).toBe(0)
})

test('a busy chat leaves out its oldest messages again, many at a time', () => {
  const drawn = new ThreadWindow(14)
  // Up to 60 rows stay drawn. The 61st lets 30 go at once, and the next 30 go only at 91, so the
  // start doesn't move with each message.
  const starts = [50, 60, 61, 62, 90, 91].map((last) => {
    if (last === 50) drawn.widen(messages(1, last))
    else drawn.trim(messages(1, last))
    return drawn.startIn(messages(1, last))
  })
  expect(starts).toEqual([0, 0, 30, 30, 30, 60])
})

test('when a lot has come in at the end, only the newest messages are drawn, as in a chat that opens', () => {
  const drawn = new ThreadWindow(14)
  const rows = messages(1, 200)
  const before = rows.slice(0, 100)
  // Of 100 rows the start is 100 - 14 - 50 = 36. Neither 30 more at the end nor 100 older ones
  // before it move that; 100 more at the end do, to 200 - 14 = 186.
  drawn.widen(before)
  drawn.grown(before, rows.slice(0, 130))
  expect(drawn.startIn(rows)).toBe(36)
  drawn.grown(before, [...messages(-99, 0), ...before])
  expect(drawn.startIn(rows)).toBe(36)
  drawn.grown(before, rows)
  expect(drawn.startIn(rows)).toBe(186)
})

// Drawn are at least 3 and otherwise a quarter of what is missing: with 2 missing both come, with
// 5 missing 3, with 40 missing 10.
test.each([
  ['two that others have written come at once', 10, 12, 12],
  ['many come a few at a time', 10, 15, 13],
  ['the further the thread is behind, the more come', 10, 50, 20],
])('%s', (_, drawn, known, next) => {
  const rows = messages(1, known)
  expect(nextRows(rows.slice(0, drawn), rows)).toHaveLength(next)
})

test('what the user sends shows at once, and so does everything before it', () => {
  const rows = messages(1, 30)
  // An own message at the end means that not only others have written, so the known rows
  // themselves come back, not a copy. The same holds when nothing was drawn before.
  const own = [...rows, { ...message(0), local: 'sending' as const }]
  expect(nextRows(rows.slice(0, 10), own)).toBe(own)
  expect(nextRows([], rows)).toBe(rows)
})

test('the clock tells when media expire, and only then, also after more days than a timer can wait', async () => {
  const clock = new ManualClock()
  const media = new MediaClock(clock)
  const start = clock.now()
  const times: number[] = []
  media.subscribe(() => times.push(media.snapshot().now - start))
  const expiring = (ms: number) => ({ ...message(1), mediaExpiresAt: start + ms })
  // The second span, about 35 days, is more than the 2,147,483,647 ms that a timer can take, so
  // one timer can't cover it.
  media.watch([expiring(90_000), message(2), expiring(3_000_000_000)])
  await clock.advance(89_999)
  expect(times).toEqual([])
  await clock.advance(1)
  expect(times).toEqual([90_000])
  await clock.advance(3_000_000_000 - 90_000)
  expect(times.at(-1)).toBe(3_000_000_000)
  media.end()
})
