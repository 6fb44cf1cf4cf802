/*
 * Drives CallVideo through a fake platform and checks what it reports and what it sends over the
 * socket. A helper builds the video object with a hand-moved clock, a page that can be hidden,
 * cameras that yield one fake track, and encoders whose callbacks the tests fire themselves.
 * Reported states, sent messages, tracks and encoders pile up in arrays in order of creation, so
 * an index tells which opening an entry belongs to. Opening is asynchronous: a test has to await
 * it or let pending work settle before it looks.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import type { CallVideoCodec } from '../../engine/callMessages.ts'
import { CallVideo, type CameraPlatform } from './CallVideo.ts'
import type { CallCameraState, EncoderEvents } from './callCamera.ts'

/**
 * Stands in for a camera track: it starts as "live", which opening requires. As with a real track,
 * stop() changes the state without firing "ended", so a test dispatches that event itself to play
 * a lost camera.
 */
class TestTrack extends EventTarget {
  readyState = 'live'
  stop = () => {
    this.readyState = 'ended'
  }
}

const wanted = { t: 'videoReady', codec: 'vp8', width: 640, height: 480, fps: 10 }

function call(codecs: readonly CallVideoCodec[] = ['vp8', 'jpeg']) {
  const clock = new ManualClock()
  const states: CallCameraState[] = []
  const sent: Record<string, unknown>[] = []
  const tracks: TestTrack[] = []
  const encoders: (EncoderEvents & { stop: () => void })[] = []
  // 1 is the open state, without which CallVideo sends nothing. The tests change bufferedAmount on
  // this same object later.
  const socket = { readyState: 1, bufferedAmount: 0, send: (text: string) => sent.push(JSON.parse(text)) }
  const page = { isVisible: true }
  const platform: CameraPlatform = {
    clock,
    isPageVisible: () => page.isVisible,
    openCamera: async () => {
      const track = new TestTrack()
      tracks.push(track)
      return { getTracks: () => [track], getVideoTracks: () => [track] } as unknown as MediaStream
    },
    // Keeps the callbacks that CallVideo hands over, so that a test can play the encoder, even
    // after it was stopped.
    encoder: () => async (_stream, _config, events) => {
      const stop = vi.fn()
      encoders.push({ ...events, stop })
      return stop
    },
  }
  const video = new CallVideo(socket as never, (state) => states.push(state), { codecs }, platform)
  const last = () => states.at(-1)
  return { clock, encoders, last, page, sent, socket, states, tracks, video }
}

test('the camera opens by itself when the service says how, and its pictures are sent', async () => {
  const { encoders, last, sent, states, video } = call()
  video.ready(wanted)
  // ready() starts the opening without waiting for it.
  await settled()
  expect(states.map(({ phase }) => phase)).toEqual(['opening', 'on'])
  expect(last()).toMatchObject({ facing: 'user', stream: expect.anything() })
  encoders[0]!.send(true, 'AAAA')
  expect(sent).toEqual([
    { t: 'videoState', source: 'camera', enabled: true },
    { t: 'videoFrame', source: 'camera', key: true, d: 'AAAA' },
  ])
})

test('of quick changes between both cameras only the last one runs', async () => {
  const { encoders, last, sent, tracks, video } = call()
  video.ready(wanted)
  await settled()
  void video.open('environment')
  void video.open('user')
  await video.open('environment')
  expect(last()).toMatchObject({ phase: 'on', facing: 'environment' })
  // The first track ends when the second opening releases it. The next two arrive after a newer
  // opening has raised the generation, so they are stopped on arrival and never get an encoder.
  expect(tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'ended', 'ended', 'live'])
  expect(encoders[0]!.stop).toHaveBeenCalled()
  // This callback belongs to an outdated generation, so its picture must be dropped; otherwise the
  // list below would have a fourth entry.
  encoders[0]!.send(true, 'late')
  expect(sent.map(({ enabled }) => enabled)).toEqual([true, false, true])
})

test.each<[string, object, string]>([
  ['as fast as it is offered', { codec: 'jpeg', fps: 2 }, 'on'],
  ['as large as it may be', { width: 4096 }, 'on'],
  ['in half pictures', { fps: 2.5 }, 'unavailable'],
  ['in more still pictures than are made', { codec: 'jpeg', fps: 3 }, 'unavailable'],
  ['in a way that the phone doesn’t know', { codec: 'h264' }, 'unavailable'],
  ['without a size', { width: '640' }, 'unavailable'],
])('the service wants the video %s', async (_, change, phase) => {
  const { last, video } = call()
  video.ready({ ...wanted, ...change })
  await settled()
  expect(last()?.phase).toBe(phase)
})

test('a service that says nothing of the video gets none, and later words change nothing', async () => {
  const { clock, last, states, video } = call()
  video.audioReady()
  await clock.advance(9_999)
  expect(states).toEqual([])
  // 9,999 + 1 reaches the limit of 10,000 ms.
  await clock.advance(1)
  expect(last()).toMatchObject({ phase: 'unavailable', message: '中继未确认视频，语音通话仍在继续' })
  video.ready(wanted)
  video.stop()
  // Failing ended the video for good, so neither ready() nor stop() reports anything more.
  expect(states).toHaveLength(1)
})

test.each<[string, (running: ReturnType<typeof call>) => void, string | undefined]>([
  [
    'the line is full',
    ({ encoders, socket }) => {
      // One byte over the limit of 262,144; exactly that many would still let the picture through.
      socket.bufferedAmount = 262_145
      encoders[0]!.send(false, 'A')
    },
    '网络拥堵，已关闭画面',
  ],
  ['the camera is taken away', ({ tracks }) => tracks[0]!.dispatchEvent(new Event('ended')), '摄像头已停止'],
  ['the encoder gives up', ({ encoders }) => encoders[0]!.onStop('no more'), 'no more'],
  ['the user wants it', ({ video }) => video.stop(), undefined],
])('the camera goes off when %s, and can be turned on again', async (_, happen, message) => {
  const running = call()
  const { last, socket, tracks, video } = running
  video.ready(wanted)
  await settled()
  happen(running)
  expect(last()).toEqual({ phase: 'off', facing: 'user', ...(message && { message }) })
  expect(tracks[0]!.readyState).toBe('ended')
  // Opening doesn't look at the buffer, but the next picture would turn the camera off again.
  socket.bufferedAmount = 0
  await video.open('user')
  expect(last()?.phase).toBe('on')
})

test('a camera that is off stays off when the other one is chosen', async () => {
  const { last, tracks, video } = call()
  video.ready(wanted)
  await settled()
  video.stop()
  video.turnTo('environment')
  expect(last()).toEqual({ phase: 'off', facing: 'environment' })
  // Still the one track from the start: turnTo() only remembers the side for a later opening.
  expect(tracks).toHaveLength(1)
})

test('behind another app the camera stays off until the user turns it on', async () => {
  const { last, page, tracks, video } = call()
  page.isVisible = false
  video.ready(wanted)
  // Even an explicit opening does nothing while the page is hidden.
  await video.open('user')
  expect([last()?.phase, tracks.length]).toEqual(['off', 0])
  page.isVisible = true
  await video.open('user')
  expect(last()?.phase).toBe('on')
})
