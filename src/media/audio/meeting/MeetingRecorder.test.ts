/*
 * Runs the meeting recorder against a fake device, a hand-driven clock and stores in memory, and
 * checks that no recorded hour is lost or reported twice. A test opens a recorder, lets hours
 * pass, then finishes, cancels or leaves, and compares the recorder's view, the uploaded files and
 * the calls of onComplete. Opening a second recorder over the same stores plays the part of a page
 * that comes back. Most steps need settled afterwards, since uploading and keeping go on in
 * promises.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { FakeRecording } from '../recorder/fakeRecording.ts'
import type { UnfinishedRecording } from '../recorder/unfinishedRecordings.ts'
import { KeptMeetings } from './keptMeetings.ts'
import { MeetingRecorder, meetingSegmentMs } from './MeetingRecorder.ts'
import { type MeetingOwner, meetingRecordName } from './meetingCapture.ts'

let clock: ManualClock
/**
 * Added to the clock's time without firing its timers, so an hour can pass without an hour of
 * ticks.
 */
let skipped: number
let device: FakeRecording
let recorder: MeetingRecorder
let leave: () => void
/** The files on the computer. */
let stored: string[]
let isOffline: boolean
/**
 * Set when the recorder subscribes through onBack; calling it tells the recorder that the computer
 * can be reached again.
 */
let comeBack: () => void
const onComplete = vi.fn<MeetingOwner['onComplete']>()

/**
 * The page's side of a meeting. Its upload notes the name and content of the file, so the tests
 * can see what arrived, in which order and how often.
 */
const owner: MeetingOwner = {
  // The doubled slash at the end is deliberate: the paths reported later must have a single one
  // there.
  resolveDir: async () => '/home/inbox//',
  async upload(file, dir) {
    if (isOffline) throw new Error('offline')
    stored.push(`${file.name}: ${await file.text()}`)
    return { path: `${dir}/${file.name}` }
  },
  onComplete,
  onBack(listener) {
    comeBack = listener
    return () => {}
  },
}

/** Sound that outlives the page, as the recorders add it piece by piece. */
function keptSounds() {
  const sounds = new Map<string, UnfinishedRecording>()
  return {
    async add(key: string, _at: number, piece: Blob, progress: Omit<UnfinishedRecording, 'blob'>) {
      // Pieces are joined in the order they come and the position is ignored. The first one is
      // joined to an empty start.
      const before = sounds.get(key)?.blob ?? ''
      sounds.set(key, { ...progress, blob: new Blob([before, piece]) })
    },
    load: async (key: string) => sounds.get(key),
    async remove(key: string) {
      sounds.delete(key)
    },
    sounds,
  }
}

/** What the windows of the app tell each other. */
function runningMeetings() {
  const keys = new Set<string>()
  const markRunning = (key: string) => {
    // A key counts as running until the returned function is called, which is how a meeting still
    // being recorded is told from one left behind.
    keys.add(key)
    return () => void keys.delete(key)
  }
  return { markRunning, isRunning: async (key: string) => keys.has(key) }
}
let kept: ReturnType<typeof keptSounds>
let store: ReturnType<typeof memoryKeyValue>
let meetings: KeptMeetings

/**
 * Makes a new recorder over the stores of the current test, so it finds what an earlier one kept.
 * It doesn't leave the earlier recorder; a test that needs that calls leave first.
 */
function open(keepAs?: string) {
  recorder = new MeetingRecorder({
    clock: { after: clock.after, every: clock.every, now: () => clock.now() + skipped },
    format: () => ({ mimeType: 'audio/webm', extension: 'webm' }),
    openMicrophone: () => device.openMicrophone(),
    record: device.record,
    keepScreenOn: () => () => {},
    kept: meetings,
  })
  leave = recorder.attach(owner, keepAs)
}

beforeEach(() => {
  vi.clearAllMocks()
  clock = new ManualClock()
  skipped = 0
  device = new FakeRecording()
  stored = []
  isOffline = false
  kept = keptSounds()
  store = memoryKeyValue()
  meetings = new KeptMeetings(store, kept, runningMeetings())
  open()
})

const view = () => recorder.snapshot()
const statuses = () => view().segments.map(({ status }) => status)

/**
 * Speaks into the newest sound, jumps ahead by a whole segment and then ticks 500 ms, so the
 * recorder's timer gets to see that the hour is over. A segment made this way lasts
 * meetingSegmentMs + 500.
 */
async function anHourOf(words: string) {
  device.sounds.at(-1)!.say(words)
  skipped += meetingSegmentMs
  await clock.advance(500)
}

test('each hour goes to the computer, and the end tells where all of them lie', async () => {
  await recorder.start()
  await anHourOf('one')
  await anHourOf('two')
  expect(statuses()).toEqual(['uploaded', 'uploaded', 'recording'])
  device.sounds.at(-1)!.say('three')
  recorder.finish()
  await settled()
  expect(stored).toEqual(['段01.webm: one', '段02.webm: two', '段03.webm: three'])
  // The defaults let a missing report fail at the comparison below and not while it is taken
  // apart.
  const [{ paths, ...report } = {}] = onComplete.mock.calls[0] ?? []
  expect(paths?.[2]).toMatch(/^\/home\/inbox\/会议记录-\d{8}-\d{6}-[0-9a-z]{2}\/段03\.webm$/)
  // Two hours at meetingSegmentMs + 500 each give the 1000 ms on top; the third segment took no
  // time on the clock.
  expect(report).toEqual({ segmentCount: 3, totalDurationMs: 2 * meetingSegmentMs + 1000 })
  expect([view().state, device.open]).toEqual(['idle', 0])
})

test('an empty last hour is left out', async () => {
  await recorder.start()
  await anHourOf('all')
  // A second segment has begun by now, but nothing was said into it, so the report counts one.
  recorder.finish()
  await settled()
  expect(onComplete.mock.calls[0]?.[0].segmentCount).toBe(1)
})

test.each<[string, () => void]>([
  ['the user asks for it', () => recorder.retryFailed()],
  ['the computer is back', () => comeBack()],
])('what could not be brought over is tried again when %s, and the end waits for it', async (_, again) => {
  isOffline = true
  await recorder.start()
  await anHourOf('one')
  device.sounds.at(-1)!.say('two')
  recorder.finish()
  await settled()
  // Finishing waits for the failed hour: the state stays at finishing, and the error can be read
  // from the segment.
  expect([view().state, view().segments[0]?.error]).toEqual(['finishing', 'offline'])
  isOffline = false
  again()
  await settled()
  expect([view().state, onComplete.mock.calls.length]).toEqual(['idle', 1])
})

test('an hour that failed while the meeting went on is tried again at its end', async () => {
  isOffline = true
  await recorder.start()
  await anHourOf('all')
  // Nothing announces the return here, so it must be finish itself that tries the failed hour
  // again.
  isOffline = false
  recorder.finish()
  await settled()
  expect(onComplete.mock.calls[0]?.[0].segmentCount).toBe(1)
})

test('what got lost with the line is tried again also when that shows only after its return', async () => {
  let fail = (_: Error) => {}
  // The first upload hangs until the test rejects it; later ones go through to the normal owner.
  const upload = vi.fn(owner.upload).mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  leave()
  leave = recorder.attach({ ...owner, upload })
  await recorder.start()
  await anHourOf('all')
  recorder.finish()
  // The line is back before the upload fails. A retry made only at the moment of return would miss
  // this hour.
  comeBack()
  fail(new Error('offline'))
  await settled()
  expect([stored, view().state]).toEqual([['段01.webm: all'], 'idle'])
})

test.each<[string, () => void | Promise<void>]>([
  ['the microphone goes away', () => void device.track.dispatchEvent(new Event('ended'))],
  [
    'the next hour can not begin',
    () => {
      // The hour's end is reached, but the device refuses to record the next one.
      device.refusal = new Error('busy')
      skipped = meetingSegmentMs
      return clock.advance(500)
    },
  ],
])('when %s, the meeting can be finished with what there is', async (_, happens) => {
  await recorder.start()
  device.sounds[0]!.say('so far')
  await happens()
  await settled()
  expect([view().state, statuses(), device.open]).toEqual(['error', ['uploaded'], 0])
  recorder.finish()
  // Checked without waiting: everything was uploaded already, so finish reports at once.
  expect(onComplete.mock.calls[0]?.[0].segmentCount).toBe(1)
})

test('while the microphone is muted, as during a phone call, the meeting says so and goes on', async () => {
  const mute = (muted: boolean) => {
    device.track.muted = muted
    device.track.dispatchEvent(new Event(muted ? 'mute' : 'unmute'))
    return view().isMuted
  }
  await recorder.start()
  // The last of the three leaves the track muted, which the next meeting below relies on.
  expect([mute(true), mute(false), mute(true)]).toEqual([true, false, true])
  expect([view().state, device.sounds.length]).toEqual(['recording', 1])
  recorder.cancel()
  // The track is muted before this meeting begins, so no event will say so. The recorder has to
  // read the state of the track at the start.
  await recorder.start()
  expect(view().isMuted).toBe(true)
  expect(mute(false)).toBe(false)
})

test('a meeting without a sound says so', async () => {
  await recorder.start()
  recorder.finish()
  await settled()
  expect(view()).toMatchObject({ state: 'error', error: '没有录到声音' })
})

test.each<[string, () => void, string[]]>([
  ['dropped', () => recorder.cancel(), []],
  ['left', () => recorder.stopForExit(), ['段01.webm: all']],
])('a meeting that is %s reports nothing', async (_, end, files) => {
  await recorder.start()
  device.sounds[0]!.say('all')
  end()
  await settled()
  expect([view().state, device.open, stored, onComplete.mock.calls.length]).toEqual(['idle', 0, files, 0])
})

test('a meeting that is dropped before it began opens no microphone', async () => {
  const start = recorder.start()
  // Cancelled while start is still waiting, so start has to notice this once it goes on.
  recorder.cancel()
  await start
  expect([view().state, device.open, device.sounds.length]).toEqual(['idle', 0, 0])
})

test('a meeting whose page goes away comes back and can be finished', async () => {
  open('me|chat')
  await recorder.start()
  await anHourOf('one')
  isOffline = true
  // The second hour can't be uploaded before the page goes, so it has to survive as kept sound.
  device.sounds.at(-1)!.say('two')
  leave()
  await settled()
  expect(device.open).toBe(0)

  isOffline = false
  open('me|chat')
  await settled()
  // A meeting that comes back is shown in the error state, where it can be finished but isn't
  // recording. The second hour has been uploaded by now.
  expect([view().state, statuses()]).toEqual(['error', ['uploaded', 'uploaded']])
  let safe = () => {}
  // Holds the report open, to show that the kept meeting is deleted only after onComplete has
  // resolved. Deleting it sooner could lose the meeting if the report failed.
  const reported = new Promise<void>((resolve) => {
    safe = resolve
  })
  onComplete.mockReturnValueOnce(reported)
  recorder.finish()
  await settled()
  expect(store.keys()).toHaveLength(1)
  safe()
  await settled()
  expect(onComplete.mock.calls[0]?.[0]).toMatchObject({
    segmentCount: 2,
    totalDurationMs: meetingSegmentMs + 500,
  })
  expect([stored, kept.sounds.size, store.keys()]).toEqual([['段01.webm: one', '段02.webm: two'], 0, []])
})

test.each([
  ['goes to the computer', false, []],
  ['comes back with it where it couldn’t', true, ['uploaded']],
])('what was recorded when a conversation is left %s', async (_, wasOffline, later) => {
  open('me|chat')
  await recorder.start()
  device.sounds[0]!.say('all')
  isOffline = wasOffline
  recorder.stopForExit()
  leave()
  await settled()
  // Offline the meeting stays in the store and no file arrives; otherwise the file arrives and the
  // store is emptied.
  expect([stored.length, store.keys().length]).toEqual(wasOffline ? [0, 1] : [1, 0])
  isOffline = false
  open('me|chat')
  await settled()
  expect([stored, statuses()]).toEqual([['段01.webm: all'], later])
})

test.each([
  ['after its sound has arrived', true, 1],
  ['while its sound is on its way', false, 2],
])('one whose minutes were asked for is there for whoever returns %s', async (_, hasArrived, uploads) => {
  let arrive = () => {}
  const slow = new Promise<void>((resolve) => {
    arrive = resolve
  })
  // Just the first upload waits for arrive, so a second attempt by the next page can overtake it.
  const upload = vi.fn(owner.upload).mockImplementationOnce(async (...sent) => {
    await slow
    return owner.upload(...sent)
  })
  open()
  leave()
  leave = recorder.attach({ ...owner, upload }, 'me|chat')
  await recorder.start()
  device.sounds[0]!.say('all')
  // The minutes are asked for and the conversation is left straight after, before the upload is
  // through. The report must then wait for whoever returns.
  recorder.finish()
  recorder.stopForExit()
  leave()
  await settled()
  if (hasArrived) arrive()
  await settled()

  open()
  leave()
  leave = recorder.attach({ ...owner, upload }, 'me|chat')
  await settled()
  expect([view().state, statuses(), onComplete.mock.calls]).toEqual(['error', ['uploaded'], []])
  recorder.finish()
  // Does nothing where the sound had arrived before; otherwise the first page's upload now ends
  // late and must not cause a second report.
  arrive()
  await settled()
  expect(onComplete).toHaveBeenCalledOnce()
  // One upload is enough if it ended before the return. If it was still on its way, the new page
  // sends the sound again, which makes two.
  expect([upload.mock.calls.length, view().state, store.keys()]).toEqual([uploads, 'idle', []])
})

test('it comes back also where the conversation was only out of sight', async () => {
  await recorder.start()
  device.sounds[0]!.say('all')
  isOffline = true
  recorder.stopForExit()
  await settled()
  // The recorder was not left, so the same one takes the meeting back, now with a failed segment.
  expect([view().state, statuses()]).toEqual(['error', ['failed']])
  isOffline = false
  comeBack()
  await settled()
  recorder.finish()
  // The clock didn't move in this test, which is why the total is 0.
  expect(onComplete.mock.calls[0]?.[0]).toMatchObject({ segmentCount: 1, totalDurationMs: 0 })
})

test('out of sight, one whose minutes were asked for comes back even when all went well', async () => {
  await recorder.start()
  device.sounds[0]!.say('all')
  recorder.finish()
  recorder.stopForExit()
  await settled()
  // Though the upload worked, nothing is reported out of sight; the meeting waits in the error
  // state for a second finish.
  expect([view().state, statuses(), onComplete.mock.calls]).toEqual(['error', ['uploaded'], []])
  recorder.finish()
  expect(onComplete).toHaveBeenCalledOnce()
})

test('a meeting that was left is brought over also when the next one began before that failed', async () => {
  let fail = (_: Error) => {}
  const upload = vi.fn(owner.upload).mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  leave()
  leave = recorder.attach({ ...owner, upload })
  await recorder.start()
  device.sounds[0]!.say('first')
  recorder.stopForExit()
  // The next meeting begins while the first one's upload is still open, so the failure below
  // belongs to a meeting that is no longer the current one.
  await recorder.start()
  fail(new Error('offline'))
  await settled()
  comeBack()
  await settled()
  // The retry brings over the first meeting and leaves the running one undisturbed.
  expect([stored, view().state]).toEqual([['段01.webm: first'], 'recording'])
})

test('a meeting that was left outlives the app also when the next one has begun', async () => {
  open('me|chat')
  isOffline = true
  await recorder.start()
  device.sounds[0]!.say('first')
  recorder.stopForExit()
  await recorder.start()
  device.sounds[1]!.say('second')
  leave()
  await settled()
  isOffline = false
  // An opened page takes back one kept meeting, so two rounds are needed to finish both.
  for (const _ of ['first', 'second']) {
    open('me|chat')
    await settled()
    recorder.finish()
    await settled()
    leave()
  }
  // Sorted because the order of return doesn't matter here. Both files have the same name, as each
  // is the first segment of its own meeting.
  expect([stored.sort(), store.keys()]).toEqual([['段01.webm: first', '段01.webm: second'], []])
})

test('a new meeting doesn’t take the place of one that is just coming back', async () => {
  open('me|chat')
  await recorder.start()
  await anHourOf('one')
  leave()
  await settled()
  open('me|chat')
  // Not awaited: the start comes while the kept meeting is still being loaded, and must give way
  // to it.
  void recorder.start()
  await settled()
  expect([view().state, statuses()]).toEqual(['error', ['uploaded']])
})

test('what an earlier page still brings over doesn’t bring back a meeting that is finished', async () => {
  let arrive = () => {}
  const slow = new Promise<void>((resolve) => {
    arrive = resolve
  })
  open('me|chat')
  leave()
  // Waits like a slow line and then heeds the signal, so an upload that was called off ends in an
  // error and not in a path.
  const upload: MeetingOwner['upload'] = async (file, dir, signal) => {
    await slow
    signal.throwIfAborted()
    return { path: `${dir}/${file.name}` }
  }
  leave = recorder.attach({ ...owner, upload }, 'me|chat')
  await recorder.start()
  await anHourOf('all')
  recorder.finish()
  leave()
  await settled()

  open('me|chat')
  await settled()
  recorder.finish()
  await settled()
  // The first page's upload ends after the second page has finished the meeting. It must not write
  // the meeting back into the store.
  arrive()
  await settled()
  expect([onComplete.mock.calls.length, store.keys()]).toEqual([1, []])
  leave()
  open('me|chat')
  await settled()
  expect(view().state).toBe('idle')
})

test('an hour that still arrives when its page has gone isn’t missing on the next one', async () => {
  let arrive = (_: { path: string }) => {}
  const upload: MeetingOwner['upload'] = () => new Promise((resolve) => (arrive = resolve))
  open('me|chat')
  leave()
  leave = recorder.attach({ ...owner, upload }, 'me|chat')
  await recorder.start()
  await anHourOf('all')
  leave()
  // The path arrives after the page was left. This upload adds nothing to stored, so the one file
  // found there at the end was sent by the next page.
  arrive({ path: '/late' })
  await settled()
  open('me|chat')
  await settled()
  expect(stored).toEqual(['段01.webm: all'])
})

// Months count from 0 in a Date, so 2 is March and gives 03; the single digits of day, hour,
// minute and second are padded as well.
test('the folder of a meeting', () =>
  expect(meetingRecordName(new Date(2027, 2, 1, 9, 5, 7), 'k3')).toBe('会议记录-20270301-090507-k3'))
