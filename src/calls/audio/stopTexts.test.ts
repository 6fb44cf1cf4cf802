/*
 * Checks the Chinese sentence stored for each kind of stop, and that translating it gives the same
 * Chinese back or the expected English. The translation works from the finished sentence alone,
 * not from the stop, so both wordings have to match to the character. Two further tests cover the
 * length limit and the WAV header.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { prepareEnglish, setLocale, tr } from '#i18n/locale.ts'
import { wavHeader } from '#media/audio/wav.ts'
import type { RecordingStop } from './recording.ts'
import { recordingStopText } from './recordingStopText.ts'
import { translateStopText } from './translateStopText.ts'

/**
 * Each case names only what matters to it; without a reason of its own it is a disk failure at the
 * very start.
 */
const stop = (about: Partial<RecordingStop>): RecordingStop => ({
  reason: 'disk',
  atBytes: 0,
  atSeconds: 0,
  ...about,
})

/**
 * Written out here instead of imported, so a change to the stored wording shows up as a failure.
 */
const estimate = '按系统时钟推算，系统校时也会算进去，次数和时长可能不准'
const inEnglish =
  ' (estimated from the system clock; a system time correction counts as well, so the count and the length may be off)'
/**
 * 3725 s is told as 1:02:05, and 4400 ms as about 4 s.
 */
const pauses = { count: 3, totalMs: 4400, atSeconds: 3725, estimated: true }

beforeAll(prepareEnglish)
// The locale is shared by all tests, and a case ends in English.
afterEach(() => setLocale('zh'))

// The cases also pin the rounding: a tail of 240.4 ms stays in milliseconds, 2600 ms become 3 s,
// and a pause of 200 ms is told as 1 s, not 0. Positions are rounded down, so 59.9 s reads
// 0:00:59. A missing number appears as a question mark, and wrappers around a system error are
// stripped along with its extra spaces.
test.each<[string, Partial<RecordingStop>, string, string]>([
  [
    'a short tail',
    { reason: 'tail', contextRunning: true, value: 240.4 },
    '挂断时最后一小段没交出来，结尾约 240 毫秒没录上',
    'The last moment of audio was not handed over at hang-up; about the last 240 ms were not recorded',
  ],
  [
    'a long tail',
    { reason: 'tail', contextRunning: true, value: 2600 },
    '挂断时最后一段没交出来，结尾约 3 秒没录上',
    'The last stretch of audio was not handed over at hang-up; about the last 3 s were not recorded',
  ],
  [
    'an estimated suspension',
    { reason: 'suspended', estimated: true },
    `系统挂起了音频；${estimate}`,
    `the system suspended audio${inEnglish}`,
  ],
  [
    'one pause',
    { reason: 'gap', value: 200, estimated: true },
    `通话中系统挂起了音频约 1 秒（${estimate}），那一段没录上`,
    `The system suspended audio for about 1 s during the call; that part was not recorded${inEnglish}`,
  ],
  [
    'several pauses, and a clock that went its own way',
    { reason: 'gap', value: 4400, gaps: pauses, drift: { count: 1, totalMs: 2000, atSeconds: 59.9 } },
    `通话中系统挂起了音频 3 次，共约 4 秒没录上（${estimate}）；另外录音在 0:00:59 处与系统时钟差了约 2 秒（可能是设备休眠，也可能是系统校时）`,
    `The system suspended audio 3 times during the call; about 4 s in total were not recorded${inEnglish}; also, at 0:00:59 the recording drifted about 2 s from the system clock (the device may have slept, or the system clock was corrected)`,
  ],
  [
    'a limit after earlier pauses',
    { reason: 'cap', gaps: pauses },
    `录音已停止：达到 8 小时上限（通话继续）；此前通话中还被系统挂起过 3 次，共约 4 秒没录上（第一次在 1:02:05；${estimate}）`,
    `Recording stopped: reached the 8-hour limit (the call continues); earlier in the call the system also suspended audio 3 time(s), about 4 s in total not recorded (from 1:02:05)${inEnglish}`,
  ],
  [
    'a suspension after earlier pauses',
    { reason: 'suspended', estimated: true, gaps: { ...pauses, count: 1 } },
    `系统挂起了音频；${estimate}；此前通话中还被系统挂起过 1 次，共约 4 秒没录上（在 1:02:05；${estimate}）`,
    `the system suspended audio${inEnglish}; earlier in the call the system also suspended audio 1 time(s), about 4 s in total not recorded (from 1:02:05)${inEnglish}`,
  ],
  [
    'a slow disk without its number',
    { kind: 'write-backlog' },
    '录音已停止：写盘跟不上，? KB 未确认（通话继续）',
    'Recording stopped: disk writes fell behind, ? KB unconfirmed (the call continues)',
  ],
  [
    'a failure in its own words',
    { detail: "Error invoking remote method 'spool:write':  Error: Error: ENOSPC:\n  no space " },
    '录音已停止：磁盘写入失败 ENOSPC: no space（通话继续）',
    'Recording stopped: disk write failed ENOSPC: no space (the call continues)',
  ],
])('%s is told in both languages', (_, about, chinese, english) => {
  // Made before any locale is set: the stored text is Chinese whatever the reader's language.
  const told = recordingStopText(stop(about))
  expect(told).toBe(chinese)
  setLocale('zh')
  expect(translateStopText(told, tr)).toBe(chinese)
  setLocale('en')
  expect(translateStopText(told, tr)).toBe(english)
})

test('a long failure loses its middle, so that the text stays within its limit', () => {
  // Different characters for the two halves show which part of the 300 was cut.
  const detail = `${'头'.repeat(150)}${'尾'.repeat(150)}`
  const text = recordingStopText(stop({ detail }))
  expect([...text]).toHaveLength(200)
  // The words in front take 13 characters and those behind 6, which leaves 181 for the detail: 81
  // from its start, the ellipsis, and 99 from its end.
  expect(text).toContain(`失败 ${'头'.repeat(81)}…${'尾'.repeat(99)}（通话继续）`)
})

test('the header of an empty WAV file', () => {
  const header = wavHeader(0, 24_000)
  const view = new DataView(header.buffer)
  const text = (from: number, to: number) => new TextDecoder().decode(header.subarray(from, to))
  expect([text(0, 4), text(8, 16), text(36, 40)]).toEqual(['RIFF', 'WAVEfmt ', 'data'])
  // Little-endian sizes and rates: with no samples the RIFF size is the 36 header bytes that
  // follow it and the data size is 0. The format chunk has 16 bytes, and 24,000 samples of 2 bytes
  // make 48,000 a second.
  expect([4, 16, 24, 28, 40].map((at) => view.getUint32(at, true))).toEqual([36, 16, 24_000, 48_000, 0])
  // PCM, one channel, 2 bytes a frame, 16 bits a sample.
  expect([20, 22, 32, 34].map((at) => view.getUint16(at, true))).toEqual([1, 1, 2, 16])
})
