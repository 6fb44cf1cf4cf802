/*
 * Runs RemoteDesktopController in a browser page against a sandboxed computer, with the browser's
 * own WebRTC. The look helper mounts a video element, connects and records the phases that go by;
 * the tests then poll those phases, the controller's snapshot or the size of the video. What
 * reached the computer is read from the other side through screenOf, so input counts as done only
 * when the sandbox reports it. The tests share one sandbox, and after each of them it must have no
 * faults to report.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { commands } from 'vitest/browser'
import { type Clock, systemClock } from '#platform/clock.ts'
import { RemoteDesktopController } from './RemoteDesktopController.ts'
import type { RemoteDesktopSnapshot } from './snapshot.ts'

interface Screen {
  text: string
  held: string[]
  sessions: object[]
}

const screenOf = async () => (await commands.orderComputer('remoteScreen')) as Screen

// The sandbox starts with the first question.
beforeAll(screenOf, 60_000)
// A fault on the computer's side fails the test here even when everything looked right in the
// page.
afterEach(async () => expect(await commands.sandboxFaults()).toEqual([]))

/** Looks at the sandbox's computer, whose picture and data channel are real. */
function look(clock: Clock = systemClock) {
  const video = document.createElement('video')
  // Browsers may refuse to start a video by themselves unless it is muted.
  video.muted = true
  video.autoplay = true
  document.body.append(video)
  const phases: string[] = []
  const controller = new RemoteDesktopController(
    (method, params) => commands.askComputer(method, params),
    ({ phase, message }: RemoteDesktopSnapshot) => {
      // Snapshots can differ in other fields than phase and message. Skipping equal neighbours
      // leaves one entry for each step, which the count of reconnections in the last test relies
      // on.
      if (phases.at(-1) !== `${phase}: ${message}`) phases.push(`${phase}: ${message}`)
    },
    (stream) => {
      video.srcObject = stream ?? null
    },
    undefined,
    undefined,
    { clock },
  )
  // Registered before connecting, so the session is closed even when an expectation fails halfway,
  // and the next test doesn't find it still there.
  onTestFinished(() => {
    controller.close()
    video.remove()
  })
  void controller.connect()
  return { controller, video, phases }
}

test('a computer is seen and worked on, again after a break, and holds nothing in the end', async () => {
  // The sandbox may already hold text, so what is typed below is expected after it.
  const { text } = await screenOf()
  const { controller, video, phases } = look()
  await expect.poll(() => phases.at(-1)).toBe('connected: 已连接')
  await expect.poll(() => `${video.videoWidth} x ${video.videoHeight}`).toBe('1280 x 800')
  await expect.poll(() => controller.snapshot.receivedFrameRate).toBeGreaterThan(0)
  expect(controller.snapshot).toMatchObject({ route: 'direct', latency: expect.any(Number) })

  controller.input({ type: 'text', text: '你好 hello' })
  controller.input({ type: 'key', code: 'ShiftLeft', down: true })
  // Shift is deliberately left down: after the break it must be gone from the held keys.
  await expect.poll(screenOf).toMatchObject({ text: `${text}你好 hello`, held: ['ShiftLeft'] })
  expect(await controller.setQuality('standard')).toBe(true)
  await expect.poll(() => video.videoWidth).toBe(960)

  await commands.orderComputer('remoteConnection', { event: 'drop' })
  await expect.poll(() => phases).toContain('reconnecting: 连接中断，正在重连 (1/2)…')
  await expect.poll(() => controller.snapshot).toMatchObject({ phase: 'connected', quality: 'standard' })
  // Polled because input gives false as long as the connection can't take it. The first accepted
  // call ends the polling, so a single "a" is typed, and its being lower case shows that Shift
  // didn't outlive the break.
  await expect.poll(() => controller.input({ type: 'key', code: 'KeyA', down: true })).toBe(true)
  await expect.poll(screenOf).toMatchObject({ text: `${text}你好 helloa`, held: ['KeyA'] })

  controller.close()
  // KeyA is still down here; closing has to release it as well as end the session.
  await expect.poll(screenOf).toMatchObject({ held: [], sessions: [] })
})

test('a short lapse of the network ends by itself', async () => {
  // The spy still calls through. It must be in place before the controller connects, or the
  // channel can't be got hold of below.
  const opened = vi.spyOn(RTCPeerConnection.prototype, 'createDataChannel')
  // A busy machine needs longer than a lapse may take.
  const { phases } = look({ ...systemClock, after: (ms, action) => systemClock.after(10 * ms, action) })
  await expect.poll(() => phases.at(-1)).toBe('connected: 已连接')
  const channel = opened.mock.results.at(-1)!.value as RTCDataChannel
  // Only then has the computer done all it was asked for.
  await new Promise<void>((resolve) =>
    channel.addEventListener('message', ({ data }) => data.includes('appliedInputSeq') && resolve()),
  )
  await commands.orderComputer('remoteConnection', { event: 'halt' })
  await expect.poll(() => phases.at(-1)).toBe('reconnecting: 网络暂时中断，正在恢复连接…')
  await commands.orderComputer('remoteConnection', { event: 'resume' })
  await expect.poll(() => phases.at(-1)).toBe('connected: 已连接')
  // A second entry would mean that the lapse had grown into a reconnection with its own message.
  expect(phases.filter((phase) => phase.startsWith('reconnecting'))).toHaveLength(1)
})
