/*
 * Checks how single failures are folded into a counted list and how that list turns into one line
 * of text.
 */
import { beforeAll, expect, test } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { addMediaFailure, type MediaFailure, mediaFailureSummary } from './mediaFailures.ts'

beforeAll(() => setLocale('zh'))

const collected = (...failures: [reason: string, detail?: string][]) =>
  failures.reduce<MediaFailure[]>((list, failure) => addMediaFailure(list, ...failure), [])

test('failures of one kind are counted together, and told in one line', () => {
  const list = collected(
    ['decode_failed', 'io_error'],
    ['decode_failed'],
    ['read_failed', 'empty'],
    ['decode_failed', 'io_error'],
    ['cancelled'],
  )
  // No text exists for `decode_failed` with `io_error`, so that detail is dropped and all three
  // join one entry.
  expect(list).toEqual([
    { reason: 'decode_failed', count: 3 },
    { reason: 'read_failed', count: 1, detail: 'empty' },
    { reason: 'cancelled', count: 1 },
  ])
  // The cancelled entry has an empty text and is left out.
  expect(mediaFailureSummary(list)).toBe(
    '有 3 张图读不出来(文件可能损坏),换一张试试;有 1 张是空文件(0 字节),换一张试试',
  )
})
