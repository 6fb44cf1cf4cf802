/*
 * Tests recording, playback, kept drafts and microphone streams against the browser's own audio
 * and storage. Most tests get their sound from record, which runs a VoiceRecorder for a real
 * stretch of time and hands back the draft. The storage tests share the same stores and so remove
 * what they saved. After each test the microphone must be free again, which catches a recorder or
 * stream that was left open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'
import { playEndlessly } from '../testPlay.ts'
import { forgetRecordings } from './forgetRecordings.ts'
import { startCallMic } from './microphone/callMic.ts'
import { enhanceMicStream } from './microphone/enhanceMicStream.ts'
import { isMicrophoneInUse, openMicrophone } from './microphone/openMicrophone.ts'
import { AudioMessagePlayer } from './player/VoiceMessageBubble.tsx'
import { UnfinishedRecordings, unfinishedRecordings } from './recorder/unfinishedRecordings.ts'
import { type VoiceDraft, VoiceRecorder } from './recorder/VoiceRecorder.ts'
import { voiceDrafts } from './recorder/voiceDrafts.ts'

const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  expect(isMicrophoneInUse()).toBe(false)
})

/**
 * Attaches before starting, so that the draft's listener is in place by the time stop produces
 * one. With keepAs the recording is also tied to a storage key.
 */
async function record(ms: number, keepAs?: string) {
  const recorder = new VoiceRecorder()
  const draft = new Promise<VoiceDraft>((resolve) => recorder.attach({ onDraft: resolve }, keepAs))
  await recorder.start()
  await later(ms)
  recorder.stop()
  return draft
}

test('what was recorded can be heard, and its length is known although the file doesn’t say it', async () => {
  const draft = await record(2200)
  expect(draft.waveform.some((level) => level > 0)).toBe(true)
  const part: AudioPart = { type: 'audio', mediaType: draft.mediaType, source: draft.url }
  await render(<AudioMessagePlayer audio={part} resolveSource={async (source) => source} />)
  const length = page.getByText(/^0:\d\d$/)
  await expect.element(length).toBeVisible()
  // Drops the minutes and the colon: "0:02" becomes 2. The label has whole seconds, hence the
  // tolerance of one second below.
  const seconds = Number(length.element().textContent.slice(2))
  expect(Math.abs(seconds - draft.durationMs / 1000)).toBeLessThan(1)
  const play = playEndlessly()
  await page.getByRole('button', { name: '播放语音' }).click()
  await expect.element(page.getByRole('button', { name: '暂停语音' })).toBeVisible()
  await page.getByRole('button', { name: '播放速度 1×' }).click()
  // The mock's context is the element that play was called on, which gives the test the sound
  // itself to look at.
  const sound = play.mock.contexts[0] as HTMLMediaElement
  expect(sound).toMatchObject({ playbackRate: 1.5, paused: false })
  // Without the loop the sound can reach its end, after which the button must offer to play again.
  sound.loop = false
  play.mockRestore()
  await expect.element(page.getByRole('button', { name: '播放语音' })).toBeVisible()
})

test('a second message silences the first, and one that is not there says why and can be tried again', async () => {
  playEndlessly()
  const draft = await record(1500)
  let isThere = false
  const resolve = async (source: string) => {
    // The second source fails until the flag is set; the first one is there from the start.
    if (source === 'far' && !isThere) throw new Error('没有回应')
    return draft.url
  }
  const part = (source: string): AudioPart => ({
    type: 'audio',
    mediaType: 'audio/webm',
    source,
    durationMs: 9000,
  })
  await render(
    <>
      <AudioMessagePlayer audio={part('near')} resolveSource={resolve} />
      <AudioMessagePlayer audio={part('far')} resolveSource={resolve} />
    </>,
  )
  const playing = page.getByRole('button', { name: '暂停语音' })
  await page.getByRole('button', { name: '播放语音' }).first().click()
  await expect.element(playing).toBeVisible()
  // The first message now shows a pause button, so this name matches the second message alone.
  await page.getByRole('button', { name: '播放语音' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('没有回应')
  isThere = true
  await page.getByRole('button', { name: '播放语音' }).last().click()
  await expect.element(playing).toBeVisible()
  // Starting the second message has to leave one pause button, not two.
  expect(playing.elements()).toHaveLength(1)
})

test('a draft outlives the page, and so does a recording that the page didn’t live to finish', async () => {
  // The url is left out; it is the blob that has to come back from storage.
  const { url: _url, ...draft } = await record(400)
  await voiceDrafts.save('me|a', { ...draft, requestId: 'r1' })
  const found = await voiceDrafts.load('me|a')
  expect(found).toMatchObject({ requestId: 'r1', durationMs: draft.durationMs, waveform: draft.waveform })
  expect(found?.blob.size).toBe(draft.blob.size)

  const recorder = new VoiceRecorder()
  const pieces = vi.spyOn(unfinishedRecordings, 'add')
  const leave = recorder.attach({}, 'me|a')
  await recorder.start()
  await expect.poll(() => pieces.mock.calls.length).toBeGreaterThan(3)
  // While the new recording runs, the older draft under the same key is still the one that loads.
  expect(await voiceDrafts.load('me|a')).toMatchObject({ requestId: 'r1' })
  // Leaving without stop stands for a page that goes away. What was recorded so far then replaces
  // the older draft, which shows in the changed request id.
  leave()
  await expect.poll(async () => (await voiceDrafts.load('me|a'))?.requestId).not.toBe('r1')
  const rest = await voiceDrafts.load('me|a')
  expect(rest?.durationMs).toBeGreaterThan(900)
  expect(rest?.blob.size).toBeGreaterThan(1000)
  // Asked of a new instance, so the answer can't come from what the recording one remembers. The
  // pieces must be gone once they have become a draft.
  expect(await new UnfinishedRecordings().load('me|a')).toBeUndefined()
  await voiceDrafts.remove('me|a')
  expect(await voiceDrafts.load('me|a')).toBeUndefined()
})

test('a draft that has lost its sound is removed', async () => {
  // The cast lets the test save an entry without a blob, which the types forbid.
  await voiceDrafts.save('me|mute', { requestId: 'r1', durationMs: 900 } as never)
  expect(await voiceDrafts.load('me|mute')).toBeUndefined()
  // Loading has to delete the broken entry, not just hide it.
  expect(await voiceDrafts.keys('me|mute')).toEqual([])
})

test('a deleted account leaves no recording, nor one of an earlier version of the app', async () => {
  const { url: _url, ...draft } = await record(400)
  // One key for each start that forgetRecordings clears: the account id, the username, and the
  // earlier form for chats. The key added in the loop belongs to another username and must
  // survive.
  const mine = ['id1|pc|code|s', 'me|im|lin|r1', 'im|me|lin']
  for (const key of [...mine, 'im|you|lin']) await voiceDrafts.save(key, { ...draft, requestId: 'r1' })
  await forgetRecordings({ account: 'id1', username: 'me' })
  expect(await voiceDrafts.keys('')).toEqual(['im|you|lin'])
  await voiceDrafts.remove('im|you|lin')
})

test('pieces that come after their recording was dropped stay away', async () => {
  const kept = new UnfinishedRecordings()
  const about = { mediaType: 'audio/webm', extension: 'webm' as const, durationMs: 1, waveform: [] }
  await kept.add('late', 0, new Blob(['a']), about)
  await kept.remove('late')
  // A piece at position 1 continues a recording that was removed, so it must not bring the key
  // back.
  await kept.add('late', 1, new Blob(['b']), about)
  expect(await kept.load('late')).toBeUndefined()
})

test('a new recording leaves nothing of the one before it', async () => {
  const kept = new UnfinishedRecordings()
  const about = { mediaType: 'audio/webm', extension: 'webm' as const, durationMs: 1, waveform: [] }
  for (const at of [0, 1, 2]) await kept.add('again', at, new Blob(['old']), about)
  // Position 0 begins a new recording, so the old pieces at 1 and 2 have to go as well and not be
  // joined to the new one.
  await kept.add('again', 0, new Blob(['new']), about)
  expect(await (await kept.load('again'))?.blob.text()).toBe('new')
  await kept.remove('again')
})

test('a call hears frames of 20 ms, the last one shorter', async () => {
  const frames: string[] = []
  const events: string[] = []
  const mic = await startCallMic((frame) => frames.push(frame), {
    watchGraph: true,
    onEvent: (name) => events.push(name),
  })
  await expect.poll(() => frames.length).toBeGreaterThan(10)
  expect(mic.level()).toBeGreaterThanOrEqual(0)
  // A second call returns the very same promise, so stopping twice doesn't drain twice.
  expect(mic.stopAndDrain()).toBe(mic.stopAndDrain())
  await mic.stopAndDrain()
  const heard = frames.length
  // At 20 ms a frame, a microphone still running would add about five frames in this time.
  await later(100)
  expect([frames.length, frames[0]?.length]).toEqual([heard, 856])
  expect(events).toContain('mic.applied.rate')
})

test('an enhanced microphone carries sound; one that can’t be enhanced stays as it is', async () => {
  const microphone = await openMicrophone()
  const enhanced = await enhanceMicStream(microphone.stream)
  expect([enhanced.enhanced, enhanced.stream !== microphone.stream]).toEqual([true, true])
  // The enhanced stream is stopped by itself; the microphone stays open for the second half of the
  // test.
  enhanced.stop()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Loading the worklet fails here, and the caller must get its own stream back instead of an
  // error.
  vi.spyOn(AudioWorklet.prototype, 'addModule').mockRejectedValue(new Error('no worklets'))
  expect(await enhanceMicStream(microphone.stream)).toMatchObject({
    stream: microphone.stream,
    enhanced: false,
  })
  microphone.release()
})
