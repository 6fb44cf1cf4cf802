/*
 * Checks what is reported as missing from a recording, without any audio: each case lists how far
 * the clocks move before each piece and at the hang-up. `endOf` turns these steps into readings,
 * gives them to `LostTime` in the order a real recording does, and passes the notes on to
 * `stopReport`. The last test leaves the report out and looks only at the notes kept after a very
 * long call.
 */
import { expect, test, vi } from 'vitest'
import type { RecordingResult, RecordingStop } from '../recording.ts'
import { LostTime } from './LostTime.ts'
import { type HangUp, stopReport } from './stopReport.ts'

/**
 * At 48000 bytes to the second this is 0.25 s, which matches the 250 ms that the audio clock moves
 * by default.
 */
const piece = 12_000

/** What passes on each clock until the next piece of 250 ms arrives; all clocks agree unless told otherwise. */
interface Passed {
  wall?: number
  monotonic?: number
  audio?: number
  isRunning?: boolean
  /** The graph was suspended and woken meanwhile. */
  changes?: number
}

interface Call {
  pieces: Passed[]
  hangUp?: Passed & { isTailLost?: true }
  stopped?: RecordingStop
}

/** Plays a call by its clocks alone, as the recording does. */
function endOf({ pieces, hangUp = {}, stopped }: Call) {
  const warnings: string[] = []
  const lost = new LostTime((text) => warnings.push(text))
  const now = { wall: 1e12, monotonic: 5000, audio: 0, isRunning: true, stateChanges: 0 }
  // Each default follows the clock before it, so naming one clock also moves those that depend on
  // it. `{ monotonic: 5250 }` moves the wall clock by 5250 too and the audio by 250, a loss of
  // 5000 ms; `{ wall: 4250 }` leaves the monotonic clock at 250.
  const pass = ({
    audio = 250,
    monotonic = audio,
    wall = monotonic,
    isRunning = true,
    changes = 0,
  }: Passed) => {
    now.wall += wall
    now.monotonic += monotonic
    now.audio += audio
    now.isRunning = isRunning
    now.stateChanges += changes
    // A copy, because `now` is changed again by the next step.
    return { ...now }
  }
  lost.begin({ ...now })
  pieces.forEach((passed, at) => {
    // The offset counts the bytes before this piece, so a pause ahead of the second one lies at
    // 12000 bytes, or 0.25 s.
    lost.goOn(pass(passed), at * piece)
  })
  const atBytes = pieces.length * piece
  const { isTailLost = false, ...passed } = hangUp
  // At the hang-up the audio clock stands still by default, and the other two with it. A case that
  // names only `monotonic: 400` therefore has a step of 400 ms.
  const reading = pass({ audio: 0, ...passed })
  const stepMs = lost.hangUp(reading, atBytes)
  lost.settle(reading.isRunning ? { ms: stepMs, atBytes } : undefined)
  // A spool that stopped early has a shorter result than what was played: 24000 bytes and 0.5 s,
  // although five pieces make 60000.
  const result: RecordingResult = {
    pcmBytes: stopped?.atBytes ?? atBytes,
    seconds: (stopped?.atBytes ?? atBytes) / 48_000,
    sampleRate: 24_000,
    segments: 1,
    ...(stopped && { stopped }),
  }
  const how: HangUp = {
    atBytes,
    stepMs,
    contextState: reading.isRunning ? 'running' : 'suspended',
    isRunning: reading.isRunning,
    sinceLastPieceMs: passed.monotonic ?? 0,
    isTailLost,
  }
  return { ...stopReport(result, how, lost), warnings }
}

const quiet = (count: number): Passed[] => Array.from({ length: count }, () => ({}))
/**
 * Four pieces are 48000 bytes, so whatever is missing at the end of such a call lies at 1 s.
 */
const end = { atBytes: 4 * piece, atSeconds: 1 }

// A total has to exceed 1000 ms to be reported. One pause of 1150 − 250 = 900 ms stays silent,
// while two of 950 − 250 = 700 ms make 1400 and are told together. In the last case the pause of
// 9000 ms lies at 36000 bytes, behind the stop at 24000, so only the 2000 ms before it count.
test.each<[string, Call, RecordingStop | undefined]>([
  ['nothing is missing', { pieces: quiet(8) }, undefined],
  [
    'the graph stood still for 5 s',
    { pieces: [{}, { monotonic: 5250 }, {}, {}] },
    { reason: 'gap', atBytes: piece, atSeconds: 0.25, value: 5000 },
  ],
  ['the graph catches up', { pieces: [{}, { monotonic: 550 }, { monotonic: 50 }, {}] }, undefined],
  ['short pauses are not worth a word', { pieces: [{ monotonic: 1150 }, {}, {}, {}] }, undefined],
  [
    'two pauses are one report',
    { pieces: [{ monotonic: 950 }, {}, { monotonic: 950 }, {}] },
    {
      ...{ reason: 'gap', atBytes: 0, atSeconds: 0, value: 1400 },
      gaps: { count: 2, totalMs: 1400, atSeconds: 0, estimated: false },
    },
  ],
  [
    'the device slept, and only the time of day knows',
    { pieces: [{}, { wall: 4250, changes: 2 }, {}, {}] },
    { reason: 'gap', atBytes: piece, atSeconds: 0.25, value: 4000, estimated: true },
  ],
  [
    'the time of day jumped without a reason',
    { pieces: [{}, { wall: 2250 }, ...quiet(14)] },
    { reason: 'drift', atBytes: piece, atSeconds: 0.25, value: 2000 },
  ],
  ['a small jump is none', { pieces: [{ wall: 1150 }, ...quiet(14)] }, undefined],
  ['the time of day was put back', { pieces: [{ wall: -3000 }, ...quiet(3)] }, undefined],
  [
    'suspended just before the hang-up',
    { pieces: quiet(4), hangUp: { monotonic: 400, isRunning: false } },
    { ...end, reason: 'tail', value: 400 },
  ],
  [
    'suspended long before the hang-up, after an earlier pause',
    { pieces: [{ monotonic: 3250 }, {}, {}, {}], hangUp: { monotonic: 2000, isRunning: false } },
    { ...end, reason: 'suspended', gaps: { count: 1, totalMs: 3000, atSeconds: 0, estimated: false } },
  ],
  [
    'the last piece never came',
    { pieces: quiet(4), hangUp: { audio: 180, isTailLost: true, monotonic: 180 } },
    { ...end, reason: 'tail', contextRunning: true, value: 180 },
  ],
  [
    'slept at the very end',
    { pieces: quiet(4), hangUp: { wall: 6000, monotonic: 0, changes: 2 } },
    { ...end, reason: 'suspended', estimated: true },
  ],
  [
    'the spool had stopped: only what lies before it counts',
    {
      pieces: [{ monotonic: 2250 }, {}, {}, { monotonic: 9250 }, {}],
      stopped: { reason: 'disk', atBytes: 2 * piece, atSeconds: 0.5 },
    },
    {
      ...{ reason: 'disk', atBytes: 2 * piece, atSeconds: 0.5 },
      gaps: { count: 1, totalMs: 2000, atSeconds: 0, estimated: false },
    },
  ],
])('%s', (_, call, stopped) => {
  expect(endOf(call).stopped).toEqual(stopped)
})

test('the log tells of a jump once nothing explains it any more', () => {
  expect(endOf({ pieces: [{ wall: 2250 }, ...quiet(20)] }).warnings).toEqual([
    'wall clock ran 2000 ms ahead of the monotonic clock with no suspend signal; noted as a clock difference (sleep or a time correction)',
  ])
})

test('a night of pauses keeps few notes and loses no time', () => {
  const lost = new LostTime(vi.fn())
  const now = { wall: 0, monotonic: 0, audio: 0, isRunning: true, stateChanges: 0 }
  lost.begin(now)
  // Each step takes 450 ms on both clocks but only 250 ms of audio, so 200 ms are lost 2000 times
  // over.
  for (let at = 1; at <= 2000; at++)
    lost.goOn({ ...now, wall: at * 450, monotonic: at * 450, audio: at * 250 }, at * piece)
  lost.settle()
  // Only 512 notes remain of 2000 pauses, yet their sum must still be the full 400000 ms.
  expect(lost.pauses).toHaveLength(512)
  expect(lost.pauses.reduce((total, { ms }) => total + ms, 0)).toBe(2000 * 200)
})
