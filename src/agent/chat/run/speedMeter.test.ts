/*
 * Checks the text helpers for speeds and times, then the tracker of a run's speed on a clock that
 * the tests move by hand. The tracker is fed events as a stream would bring them and is read in
 * between, so each expected rate follows exactly from the spacing of the writes. The cases cover
 * waiting, bursts, pauses, tool arguments and a run that is attached twice.
 */
import { describe, expect, test } from 'vitest'
import {
  clampStartTime,
  clockText,
  estimateTokens,
  messageSpeedLabel,
  outputTokensPerSecond,
  tokensPerSecondText,
} from '#agent/render/messageSpeed.ts'
import type { AgentStreamEvent } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { RunSpeedTracker } from './speedMeter.ts'

const hour = 3_600_000

test.each([
  ['你好', 1.25],
  ['hello', 5 / 3.5],
  ['', 0],
])('"%s" has about %d tokens', (text, tokens) => expect(estimateTokens(text)).toBeCloseTo(tokens))

test.each([
  [0.4, '<1'],
  [0.5, '1'],
  [999.4, '999'],
  [999.5, '999+'],
  [-1, ''],
  [Number.NaN, ''],
])('a speed of %d reads "%s"', (rate, text) => expect(tokensPerSecondText(rate)).toBe(text))

test.each([
  [59_999, '0:59'],
  [hour, '1:00:00'],
  [Number.NaN, '0:00'],
])('%d ms read %s', (ms, text) => expect(clockText(ms)).toBe(text))

// With the present at 0, a start slightly in the future is taken as now, while one too far off on
// either side is dropped.
test.each([
  ['a little ahead', 4000, 0],
  ['far ahead', 6000, undefined],
  ['an hour ago', -hour, -hour],
  ['seven hours ago', -7 * hour, undefined],
])('a start %s', (_, start, taken) => expect(clampStartTime(start, 0)).toBe(taken))

const reply = (outputTokens: number, ms: number, others: Partial<SessionMessage> = {}): SessionMessage => ({
  id: 'm',
  role: 'assistant',
  content: [],
  usage: { outputTokens },
  outputTiming: { firstAt: 1000, lastAt: 1000 + ms },
  ...others,
})

// 20 tokens in 1000 ms are just enough for a label. Hidden tokens are taken off first: 50 less 20
// in one second give 30.
test.each([
  ['a reply', reply(20, 1000), '20 tok/s'],
  ['a reply of few tokens', reply(19, 1000), ''],
  ['a quick reply', reply(20, 250), ''],
  [
    'hidden tokens',
    reply(50, 1000, { outputTiming: { firstAt: 0, lastAt: 1000, hiddenTokens: 20 } }),
    '30 tok/s',
  ],
  ["a user's message", reply(20, 1000, { role: 'user' }), ''],
  ['nothing measured', { id: 'm', role: 'assistant', content: [] } as SessionMessage, ''],
])('%s shows its speed as "%s"', (_, message, label) => expect(messageSpeedLabel(message)).toBe(label))

describe('the speed of a run', () => {
  const start: AgentStreamEvent = { type: 'message-start', messageId: 'm' }

  function followRun() {
    // One variable serves both clocks, so the start times given in events and the arrival times of
    // text share a scale.
    let now = 0
    const tracker = new RunSpeedTracker({ monoNow: () => now, wall: () => now })
    tracker.attach('run')
    /** Writes 35 characters, about ten tokens, each time. */
    const write = (times: number, everyMs: number, text = 'x'.repeat(35)) => {
      for (let i = 0; i < times; i++) {
        now += everyMs
        tracker.feed({ type: 'text-delta', text })
      }
    }
    const pass = (ms: number) => {
      now += ms
    }
    return { tracker, write, pass }
  }

  test('waits, then shows what was written over the last seconds, then what the computer measured', () => {
    const { tracker, write, pass } = followRun()
    pass(50)
    tracker.feed({ ...start, startedAt: 40 })
    expect(tracker.read()).toEqual({ generating: false, waiting: true, waitingSince: 40 })

    // Text arrives at 150, 250 and 350. The newest is too fresh to count, which leaves 100 ms
    // measured, short of the 500 that a rate needs.
    write(3, 100)
    expect(tracker.read()).toEqual({ generating: true })
    write(40, 100)
    const { tokensPerSecond, ...state } = tracker.read()
    expect(state).toEqual({ generating: true, source: 'live' })
    // At 4350 the last settled sample is that of 4250. The window reaches back to 1250 and holds
    // 30 writes of ten tokens: 300 in three seconds.
    expect(tokensPerSecond).toBeCloseTo(100)

    // Output counts as recent for less than 1500 ms, so exactly 1500 is already idle, while the
    // rate stays.
    pass(1500)
    expect(tracker.read()).toMatchObject({ generating: false, source: 'live' })
    const message = reply(430, 4300)
    tracker.feed({ type: 'message-stop', message })
    expect(tracker.read()).toEqual({
      tokensPerSecond: outputTokensPerSecond(message),
      generating: false,
      source: 'call',
    })

    tracker.feed(start)
    expect(tracker.read()).toEqual({ generating: false, waiting: true })
    write(1, 100)
    // The measured speed belongs to the call before, so it stays hidden until this call has a rate
    // of its own.
    expect(tracker.read()).toEqual({ generating: true })
  })

  test('leaves out what came in all at once', () => {
    const { tracker, write, pass } = followRun()
    tracker.feed(start)
    write(200, 1)
    write(1, 0, 'x'.repeat(3000))
    pass(40)
    // The last text is just 40 ms old, yet the burst holds far more than 1000 tokens, and so
    // nothing counts as being written.
    expect(tracker.read()).toEqual({ generating: false })
    // The flood stays within the one-second lookback up to the write at 1040. The one at 1240
    // finds 50 tokens in that second and ends the burst, so measuring starts at 1040, and ten
    // tokens each 200 ms give 50.
    write(30, 200)
    expect(tracker.read().tokensPerSecond).toBeCloseTo(50)
  })

  test('starts anew after a pause', () => {
    const { tracker, write } = followRun()
    tracker.feed(start)
    write(40, 100)
    // A gap of 3000 ms fills the whole window and opens a new segment at 7000. Ten writes later
    // 450 ms are settled, still too few for a rate.
    write(1, 3000)
    write(10, 50)
    expect(tracker.read().tokensPerSecond).toBeUndefined()
    write(60, 50)
    expect(tracker.read().tokensPerSecond).toBeCloseTo(200)
  })

  test('counts the arguments of a tool as output', () => {
    const { tracker, pass } = followRun()
    tracker.feed(start)
    tracker.feed({ type: 'tool-call-start', id: 't', name: 'write' })
    // No text has come for nine seconds; the open tool call alone keeps this generating.
    pass(9000)
    expect(tracker.read()).toEqual({ generating: true })
    tracker.feed({ type: 'tool-call', block: { id: 't', name: 'write', input: {} } })
    expect(tracker.read()).toEqual({ generating: false })
  })

  test('stays while the same run is followed again, and goes with another', () => {
    const { tracker, write } = followRun()
    tracker.feed(start)
    write(40, 100)
    const shown = tracker.read().tokensPerSecond
    tracker.attach('run')
    expect(tracker.read()).toEqual({ tokensPerSecond: shown, generating: false, source: 'live' })
    tracker.feed(start)
    // These 2000 tokens share one instant, as a replay does. They never leave the burst, so the
    // speed from before stands.
    write(200, 0)
    expect(tracker.read()).toMatchObject({ tokensPerSecond: shown })
    tracker.attach('other')
    expect(tracker.read()).toEqual({ generating: false })
  })
})
