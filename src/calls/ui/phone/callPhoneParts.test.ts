/*
 * Checks how a call's phone parts work together, using a fake phone, a manual clock and a store in
 * memory. Each test drives the parts through their public methods or the captured listeners, then
 * reads the snapshot, the log or the calls the phone received. Time moves only when a test
 * advances the clock, so waits of seconds or days cost nothing.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { CallRouteChange } from '#platform/plugins/backgroundService.ts'
import { CallPhoneParts } from './CallPhoneParts.ts'
import type { CallPhone } from './callPhone.ts'

/**
 * Builds the parts around a phone that grants everything except overlays. `answers` replaces
 * single phone methods, and `stored` fills the store beforehand.
 */
function call(answers: Partial<CallPhone> = {}, stored: Record<string, string> = {}) {
  const clock = new ManualClock()
  const store = memoryKeyValue(stored)
  const log: string[] = []
  // Does nothing until `onRoute` hands over the real listener, so `route` has an effect only after
  // the microphone has opened.
  let changeRoute = (_change: CallRouteChange) => {}
  let changeActive = (_isActive: boolean) => {}
  const phone = {
    setSpeaker: vi.fn<CallPhone['setSpeaker']>(async (on) => ({
      applied: true,
      route: on ? 'speaker' : 'earpiece',
    })),
    onRoute: vi.fn<CallPhone['onRoute']>(async (listener) => {
      changeRoute = listener
      return () => {}
    }),
    startService: vi.fn<CallPhone['startService']>(async () => ({
      started: true,
      microphone: true,
      notification: true,
    })),
    heartbeat: vi.fn<CallPhone['heartbeat']>(async () => ({ running: true })),
    stopService: vi.fn<CallPhone['stopService']>(async () => ({ stopped: true })),
    canDrawOverlays: vi.fn<CallPhone['canDrawOverlays']>(async () => ({ value: false })),
    openOverlaySettings: vi.fn<CallPhone['openOverlaySettings']>(async () => ({ opened: true })),
    ...answers,
  }
  const parts = new CallPhoneParts({
    peer: '小满',
    clock,
    store,
    phone,
    hasSpeakerButton: true,
    // Joins the event and its values in the order they were given, leaving out undefined ones: `{
    // why: 'toggle', on: 0, code: 'before-mic' }` becomes 'route toggle 0 before-mic'.
    trace: (event, values = {}) =>
      log.push([event, ...Object.values(values).filter((value) => value !== undefined)].join(' ')),
    onActiveChange: (listener) => {
      changeActive = listener
      return () => {}
    },
  })
  return {
    clock,
    log,
    parts,
    phone,
    store,
    route: (change: Partial<CallRouteChange>) =>
      changeRoute({ route: 'speaker', why: 'device', on: true, ...change }),
    comeBack: () => changeActive(true),
  }
}

test('a choice made while the call connects is kept and applied with the microphone', async () => {
  const { parts, phone, store, log } = call()
  // Nothing is stored yet, and a missing preference counts as speaker on.
  expect(parts.snapshot().speaker).toMatchObject({ isOn: true, label: '免提', action: '切到听筒' })
  parts.toggleSpeaker()
  expect(parts.snapshot().speaker).toMatchObject({ isOn: false, label: '听筒', isAtEar: true })
  expect(phone.setSpeaker).not.toHaveBeenCalled()
  parts.microphoneOpen()
  await settled()
  expect(phone.setSpeaker).toHaveBeenCalledExactlyOnceWith(false, true)
  expect(store.get('tovra.call.speaker')).toBe('off')
  expect(log).toEqual(['route toggle 0 before-mic', 'route start-chosen 0 earpiece 1'])
})

test('the button follows the phone, which may send the sound elsewhere', async () => {
  const { parts, route } = call()
  parts.microphoneOpen()
  await settled()
  route({ route: 'bluetooth', on: false })
  expect(parts.snapshot().speaker).toEqual({
    isOn: false,
    label: '免提',
    hint: '蓝牙耳机',
    action: '切到免提',
  })
  // `want` differs from the route reached, which is what marks this change as a failed switch and
  // produces the note.
  route({ route: 'earpiece', want: 'bluetooth', on: false })
  expect(parts.snapshot()).toMatchObject({ speaker: { label: '听筒' }, note: '没能切到蓝牙耳机' })
  parts.toggleSpeaker()
  await settled()
  expect(parts.snapshot()).toMatchObject({ speaker: { isOn: true }, note: '' })
})

test('of two quick taps on the speaker the later one counts, whichever is answered last', async () => {
  const answers: (() => void)[] = []
  const { parts } = call({
    setSpeaker: (on) =>
      new Promise((resolve) =>
        answers.push(() => resolve({ applied: true, route: on ? 'speaker' : 'earpiece' })),
      ),
  })
  parts.microphoneOpen()
  parts.toggleSpeaker()
  parts.toggleSpeaker()
  // The wishes are on, off, on. The third is answered first and taken; the answers to the second
  // and first then carry outdated numbers and are dropped.
  for (const answer of answers.reverse()) answer()
  await settled()
  expect(parts.snapshot().speaker?.isOn).toBe(true)
})

test('the phone keeps the microphone from the first word until the end', async () => {
  const { clock, parts, phone } = call()
  parts.microphoneOpen()
  await settled()
  expect(phone.startService).not.toHaveBeenCalled()
  const since = clock.now()
  parts.connected()
  // Connecting twice must start the service only once.
  parts.connected()
  await clock.advance(30_000)
  expect(phone.startService).toHaveBeenCalledExactlyOnceWith('小满', since)
  expect(phone.heartbeat).toHaveBeenCalledTimes(2)
  parts.hangUp()
  parts.hangUp()
  // As much time again brings no further heartbeat, so the count stays at two, and no timer is
  // left pending.
  await clock.advance(30_000)
  expect(phone.stopService).toHaveBeenCalledExactlyOnceWith('hangup')
  expect(phone.heartbeat).toHaveBeenCalledTimes(2)
  expect(clock.pending).toBe(0)
})

const lost = { started: false, microphone: false, notification: false }

// The last column counts the timers still pending after 15 seconds. A service that started without
// the microphone keeps its heartbeat, hence 1; one that never started or has stopped leaves 0.
test.each<[string, Partial<CallPhone>, string, number]>([
  [
    'forbids it',
    { startService: async () => ({ ...lost, error: 'no' }) },
    '后台通话没能开启，切到别的应用时对方会听不到你：no',
    0,
  ],
  [
    'keeps the microphone from it',
    { startService: async () => ({ ...lost, started: true }) },
    '后台麦克风没能保住，切到别的应用时对方会听不到你',
    1,
  ],
  [
    'ends it',
    { heartbeat: async () => ({ running: false }) },
    '后台通话保护已被系统停止，切到别的应用时对方可能听不到你',
    0,
  ],
])('a phone that %s is only noted', async (_, answers, note, timers) => {
  const { clock, parts } = call(answers)
  parts.connected()
  parts.microphoneOpen()
  // Long enough for the first heartbeat, which is what reveals that the service has stopped.
  await clock.advance(15_000)
  expect(parts.snapshot().note).toBe(note)
  expect(clock.pending).toBe(timers)
})

test('a minimised call offers once to float over other apps, and looks again after the settings', async () => {
  const { comeBack, parts, phone } = call()
  parts.minimized()
  await settled()
  expect(parts.snapshot().offersOverlay).toBe(true)
  parts.openOverlaySettings()
  await settled()
  expect(parts.snapshot()).toMatchObject({ offersOverlay: false, note: '' })
  comeBack()
  await settled()
  expect(parts.snapshot().note).toBe('悬浮窗权限还没开启：切到别的应用时不会有通话小球（通话照常）')
  parts.restored()
  parts.minimized()
  await settled()
  expect(parts.snapshot().offersOverlay).toBe(false)
  // One check came from the first minimising and one from the return. The second minimising asks
  // nothing, because the offer had already been shown.
  expect(phone.canDrawOverlays).toHaveBeenCalledTimes(2)
})

const week = 604_800_000
const snoozeKey = 'tovra.call.overlayPrompt.snoozeUntil'

// The number is how many milliseconds of snooze remain. With 0 the stored time equals now and no
// longer holds the offer back; a single millisecond still does.
test.each<[string, number, { value?: boolean }, boolean]>([
  ['a week after "later"', 0, { value: false }, true],
  ['within that week', 1, { value: false }, false],
  ['to a phone that allows it', 0, { value: true }, false],
  ['to a phone that doesn’t say', 0, {}, false],
])('whether it is offered %s', async (_, snoozedFor, permission, isOffered) => {
  const { clock, parts, store } = call({ canDrawOverlays: async () => permission })
  store.set(snoozeKey, String(clock.now() + snoozedFor))
  parts.minimized()
  await settled()
  expect(parts.snapshot().offersOverlay).toBe(isOffered)
  parts.snoozeOverlay()
  expect(store.get(snoozeKey)).toBe(String(clock.now() + week))
})
