/*
 * Drives the state of a held press by a clock that is moved by hand, without a page or a recorder.
 * Before each test an input is already pressed, so the calls begin with "start" and the recorder
 * hasn't answered yet. Tests then say when it runs, move the input, let time pass and compare the
 * names of the called actions in their order.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { type HoldEnd, HoldToTalk } from './HoldToTalk.ts'

let clock: ManualClock
let hold: HoldToTalk
let calls: string[]

beforeEach(() => {
  clock = new ManualClock()
  hold = new HoldToTalk(clock)
  calls = []
  const note = (name: string) => () => void calls.push(name)
  hold.attach({
    onStart: note('start'),
    onSend: note('send'),
    onCancel: note('cancel'),
    onInterrupt: note('interrupt'),
    onTooShort: note('too short'),
    onUnheard: note('unheard'),
    onZone: note('zone'),
  })
  hold.press(1, 500)
})

// The shortest recording is 1000 ms, and exactly that much is enough; at 900 it is dropped. An end
// from the recorder's side calls nothing.
test.each<[string, number, HoldEnd, string[]]>([
  ['let go after a second', 1000, 'release', ['send']],
  ['let go too soon', 900, 'release', ['cancel', 'too short']],
  ['taken away', 5000, 'interrupt', ['interrupt']],
  ['dropped by key', 5000, 'escape', ['cancel']],
  ['ended by the recorder', 5000, 'side', []],
])('a recording that is %s', async (_, ms, end, then) => {
  hold.recording(true)
  await clock.advance(ms)
  hold.end(end)
  // A second end finds the press over and must add no call.
  hold.end('release')
  expect(calls).toEqual(['start', ...then])
})

test.each<[string, number, HoldEnd, number, string[]]>([
  ['let go', 1000, 'release', 500, ['unheard']],
  ['taken away by the phone’s question', 200, 'interrupt', 500, ['unheard']],
  ['dropped by key', 1000, 'escape', 500, []],
  ['dropped by sliding up', 1000, 'release', 400, ['zone']],
])('whoever is %s before the recorder begins hears what became of it', async (_, ms, end, y, then) => {
  await clock.advance(ms)
  hold.move(1, y)
  hold.end(end)
  // Each of these cases cancels, so that call is left out of the comparison.
  expect(calls.filter((call) => call !== 'cancel')).toEqual(['start', ...then])
})

test('sliding up more than 80 px drops the recording, sliding back keeps it', async () => {
  hold.recording(true)
  await clock.advance(2000)
  // Input 2 isn't the one that is held, so its move counts for nothing.
  hold.move(2, 0)
  // From 500 to 420 is exactly 80, which isn't yet more than 80; 419 is.
  hold.move(1, 420)
  expect(hold.snapshot().inCancelZone).toBe(false)
  hold.move(1, 419)
  hold.move(1, 420)
  hold.move(1, 400)
  hold.end('release')
  expect(calls).toEqual(['start', 'zone', 'zone', 'zone', 'cancel'])
})

test('a recorder that begins after the finger has left is stopped at once', async () => {
  await clock.advance(400)
  hold.end('release')
  expect(calls).toEqual(['start', 'cancel', 'too short'])
  hold.recording(true)
  expect(calls.at(-1)).toBe('cancel')
  hold.recording(false)
  hold.press(2, 500)
  hold.failed()
  // Start, cancel, too short, the late cancel and the second start make five: the failure itself
  // adds none.
  expect([hold.snapshot().phase, calls.length]).toEqual(['idle', 5])
})

test('the longest recording is sent without letting go, and the bars follow the voice', async () => {
  hold.maxMs = 3000
  hold.recording(true)
  hold.level = 90
  await clock.advance(200)
  expect(hold.snapshot()).toMatchObject({ phase: 'holding', elapsed: 200 })
  // Two ticks of 100 ms have each pushed the current level in from the right.
  expect(hold.snapshot().levels.slice(-3)).toEqual([0, 90, 90])
  await clock.advance(2800)
  // Nothing pending shows that the ticks have stopped too.
  expect([hold.snapshot().phase, calls, clock.pending]).toEqual(['idle', ['start', 'send'], 0])
})
