/*
 * Checks the pure text helpers of the mail list and reader against tables of input and expected
 * result: times, sender names, reply targets and the pull that refreshes a list.
 */
import { expect, test } from 'vitest'
import { formatMailTime, mailSenderName, pullToRefreshReached, replyToTargets } from './mailTexts.ts'

const now = new Date(2026, 0, 9, 12)
// Nine days back is another year and so gets the full date; 1 December is in the same year but
// over 300 days off, and gets it too. 0 counts as no time.
test.each([
  [new Date(2026, 0, 9, 9, 5), '09:05'],
  [new Date(2026, 0, 8, 23, 59), '1月8日'],
  [new Date(2025, 11, 31), '2025/12/31'],
  [new Date(2026, 11, 1), '2026/12/1'],
  [0, ''],
  [undefined, ''],
  [Number.NaN, ''],
])('%s is told as %j', (time, text) => expect(formatMailTime(time, now)).toBe(text))

test.each([
  ['"Ann B" <ann@example.org>', 'Ann B'],
  ['Ann<ann@example.org>', 'Ann'],
  [' <ann@example.org>', 'ann@example.org'],
  ['ann@example.org', 'ann@example.org'],
  ['Security <a@b.cn> <win@example.org>', 'win@example.org'],
  ['Ann\u2060\u3164 <ann@example.org>', 'Ann'],
  ['  ', '—'],
])('%j shows as %j', (text, name) => expect(mailSenderName(text)).toBe(name))

test('answers go where the mail wants them, unless that is its sender', () => {
  // Senders are compared without regard to case, blanks are trimmed before doubles are merged, and
  // the empty address is dropped.
  const people = (...addresses: string[]) => addresses.map((address) => ({ name: '', address }))
  expect(
    replyToTargets({ from: people('Ann@b.cn'), replyTo: people('ann@b.cn', ' list@b.cn', 'list@b.cn', '') }),
  ).toEqual(['list@b.cn'])
})

test.each([
  [0, 56, true],
  [2, 56, true],
  [3, 90, false],
  [0, 55, false],
])('scrolled by %i and pulled by %i, a list is fetched anew: %s', (scrollTop, currentY, reached) =>
  expect(pullToRefreshReached({ scrollTop, startY: 0, currentY })).toBe(reached),
)
