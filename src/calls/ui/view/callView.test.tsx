/*
 * Renders the call in a real browser and checks what somebody meets there: where the focus goes,
 * what Back does, what is read out, and where the bubble stands. The callbacks are spies that
 * change nothing, so a test plays the owner of the call and passes the next props itself with
 * `rerender`. Most of the tests go through `VoiceCallView`, which chooses between the full page
 * and the bubble.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { announce } from '#ui/announce.ts'
import { bottomBar } from '#ui/KnownElements.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { trackBottomChrome } from '#ui/pageChrome.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { CallTranscriptTurn } from '../../engine/callTranscript.ts'
import { SpeakerButton } from '../phone/SpeakerButton.tsx'
import type { VoiceCallViewProps } from './callView.ts'
import { formatCallClock } from './callView.ts'
import { VoiceCallView } from './VoiceCallView.tsx'

// One spy serves the whole file, and the test of the notes compares its complete list of calls. A
// test placed before that one shouldn't pass a `note` or `notice`.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

/**
 * Turns alternate, beginning with the user, and count from 0: `turns(3)` ends with '第 2 句'.
 */
const turns = (count: number): CallTranscriptTurn[] =>
  Array.from({ length: count }, (_, at) => ({ who: at % 2 ? 'peer' : 'user', text: `第 ${at} 句`, at }))

/**
 * Each call makes new spies, so a test that counts presses has to hold on to one object.
 */
const report = () => ({ onMinimize: vi.fn(), onRestore: vi.fn(), onHangUp: vi.fn() })

/**
 * The callbacks are left out of the type, so spreading this alone doesn't satisfy the view. It has
 * turns already, which matters for `aria-live`.
 */
const running: Omit<VoiceCallViewProps, keyof ReturnType<typeof report>> = {
  state: 'listening',
  name: '小满',
  seconds: 7,
  level: 0.1,
  captions: { turns: turns(3), pending: '' },
  minimized: false,
}

// 6000 seconds are 100 minutes, and the minutes don't roll over into hours.
test.each([
  [7, '00:07'],
  [-1, '00:00'],
  [6000, '100:00'],
])('%i seconds are written as %s', (seconds, text) => expect(formatCallClock(seconds)).toBe(text))

test('a minimised call that fails is shown in full, and Back closes it', async () => {
  const told = report()
  const page = (changes: Partial<VoiceCallViewProps>) => (
    <>
      <input aria-label="message" />
      <VoiceCallView {...running} {...told} {...changes} />
    </>
  )
  const screen = await render(page({}))
  await expect.element(screen.getByRole('button', { name: '最小化' })).toHaveFocus()
  dispatchBack()
  expect(told.onMinimize).toHaveBeenCalledOnce()

  // `onMinimize` was merely reported; the bubble appears because the owner now passes `minimized`.
  await screen.rerender(page({ minimized: true }))
  const bubble = screen.getByRole('button', { name: '返回通话 · 小满 · 在听…' })
  await expect.element(bubble).toHaveFocus()
  await expect.element(bubble).toHaveTextContent('AI 通话中 · 00:07')
  // False means that nobody took Back, so a minimised call leaves it to the page.
  expect(dispatchBack()).toBe(false)

  // `minimized` stays true, but a call that is over is shown in full regardless. The screen is
  // mounted with the call already over, which is what turns on `ignoreEarlyTaps`.
  await screen.rerender(page({ minimized: true, state: 'ended', error: '麦克风已中断' }))
  const dialog = screen.getByRole('dialog', { name: '语音通话 · 小满' })
  // Meant for what lay there a moment before.
  ;(dialog.getByRole('button', { name: '关闭' }).element() as HTMLElement).click()
  // The click came right after the screen appeared, so it was swallowed.
  expect(told.onHangUp).not.toHaveBeenCalled()
  // The first status says how the call stands; `CallUpdates` has a second one for the cue.
  await expect.element(dialog.getByRole('status').first()).toHaveTextContent('麦克风已中断')
  await expect.element(dialog.getByRole('button', { name: '关闭' })).toHaveFocus()
  await expect.element(dialog.getByRole('button', { name: '最小化' })).not.toBeInTheDocument()
  // Back now goes to `onHangUp`, as there is nothing left to minimise.
  dispatchBack()
  expect(told.onHangUp).toHaveBeenCalledOnce()
})

test('what is noted of a call is heard once, also after it was minimised', async () => {
  const view = (changes: Partial<VoiceCallViewProps>) => (
    <VoiceCallView {...running} {...report()} {...changes} />
  )
  const screen = await render(view({ note: '正在录音' }))
  // While the call is small nothing is announced and the known notes are kept, so coming back
  // doesn't repeat '正在录音'.
  await screen.rerender(view({ note: '正在录音', minimized: true }))
  // Notes are compared part by part, split at ' · ', so just the new part is told.
  await screen.rerender(view({ note: '有事等你答复 · 正在录音' }))
  await screen.rerender(view({ note: '正在录音' }))
  expect(vi.mocked(announce).mock.calls).toEqual([['正在录音'], ['有事等你答复']])
})

// Null stands for no `aria-live` at all, which leaves the politeness that `role="status"` brings
// along. 'off' needs turns, no error, and a state of listening or speaking.
test.each<[string, Partial<VoiceCallViewProps>, string | null]>([
  ['that it has begun is', { captions: { turns: [], pending: '' } }, null],
  ['whose turn it is isn’t, for both hear that', { state: 'speaking' }, 'off'],
  ['that the assistant looks something up is', { state: 'thinking' }, null],
  ['why it has failed is', { error: '麦克风已中断' }, null],
])('of how a call stands is told over the talk: %s', async (_, changes, live) => {
  for (const minimized of [false, true]) {
    const screen = await render(
      <VoiceCallView {...running} {...report()} {...changes} minimized={minimized} />,
    )
    expect(screen.getByRole('status').first().element().getAttribute('aria-live')).toBe(live)
    // Both forms are drawn into the body, so the first has to go before the next one is looked up.
    await screen.unmount()
  }
})

test('a button that says where the sound goes next doesn’t say that it goes there already', async () => {
  // The label tells the present state, the action what a press does. The button is named after the
  // action, so `aria-pressed` would claim that the sound is in the earpiece already.
  const speaker = { isOn: true, label: '免提', action: '切到听筒' }
  const screen = await render(<SpeakerButton speaker={speaker} onToggle={() => {}} />)
  await expect.element(screen.getByRole('button', { name: '切到听筒' })).not.toHaveAttribute('aria-pressed')
})

test('after the call the keyboard is where it was, but never taken from a field in use', async () => {
  // Without `changes` there is no call on the page; leaving them out again unmounts it, which is
  // when the focus is given back.
  const page = (changes?: Partial<VoiceCallViewProps>) => (
    <>
      <button type="button">call</button>
      <input aria-label="message" />
      {changes && <VoiceCallView {...running} {...report()} {...changes} />}
    </>
  )
  const screen = await render(page())
  const [call, field] = [screen.getByRole('button', { name: 'call' }), screen.getByLabelText('message')]
  ;(call.element() as HTMLElement).focus()
  await screen.rerender(page({}))
  await screen.rerender(page())
  await expect.element(call).toHaveFocus()
  await screen.rerender(page({ minimized: true }))
  await screen.rerender(page())
  await expect.element(call).toHaveFocus()
  await screen.rerender(page({ minimized: true }))
  // The field now has the focus, and it is neither the body nor inside the call, so unmounting
  // leaves it alone.
  await field.click()
  await screen.rerender(page())
  await expect.element(field).toHaveFocus()
})

test('the last words stay in sight until somebody reads further up', async () => {
  const page = (count: number) => (
    <VoiceCallView {...running} {...report()} captions={{ turns: turns(count), pending: '还有' }} />
  )
  const screen = await render(page(60))
  const list = screen.getByRole('log').element()
  // How far the list is from its end, in pixels; scroll positions can be fractions, hence less
  // than 1 below instead of 0.
  const toEnd = () => list.scrollHeight - list.clientHeight - list.scrollTop
  await vi.waitFor(() => expect(toEnd()).toBeLessThan(1))
  await screen.rerender(page(70))
  await vi.waitFor(() => expect(toEnd()).toBeLessThan(1))
  // Far more than the 8 px that `keepAtEnd` still counts as being at the end.
  list.scrollTop -= 200
  // The scroll event comes with the next frame. Without this wait the new turns could arrive while
  // the list still counts as followed, and pull it down.
  await new Promise(requestAnimationFrame)
  await screen.rerender(page(80))
  await expect.element(screen.getByText('第 79 句')).toBeInTheDocument()
  // The ten new turns add to the 200 px, as the list stayed where it was.
  expect(toEnd()).toBeGreaterThan(200)
})

test('the bubble keeps clear of a composer that grows, and of the buttons of a sheet', async () => {
  const page = (height: number, hasSheet = false) => (
    <>
      <div
        ref={(dock) => (dock ? trackBottomChrome(dock) : undefined)}
        className="agent-chat-dock"
        style={{ position: 'fixed', inset: 'auto 0 0', paddingTop: 20 }}
      >
        <div style={{ height }} data-testid="composer" />
      </div>
      <VoiceCallView {...running} {...report()} minimized />
      {hasSheet && (
        <Sheet title="sheet" close={closeWith(() => {})}>
          <div style={{ height: 300 }} />
        </Sheet>
      )}
    </>
  )
  const screen = await render(page(52))
  const bubble = screen.getByRole('button', { name: /返回通话/ }).element()
  // Measured to the composer's own box, so the 20 px of padding above it in the dock don't count.
  const gap = () =>
    screen.getByTestId('composer').element().getBoundingClientRect().top -
    bubble.getBoundingClientRect().bottom
  await vi.waitFor(() => expect(gap()).toBeCloseTo(16, 0))
  // The composer grows upwards by 108 px, and the bubble has to move along to keep its 16 px.
  await screen.rerender(page(160))
  await vi.waitFor(() => expect(gap()).toBeCloseTo(16, 0))
  await screen.rerender(page(52, true))
  await vi.waitFor(() => {
    const { left, top } = bubble.getBoundingClientRect()
    // What lies 20 px inside the bubble's corner must belong to something else, so the sheet's
    // buttons can be tapped there.
    expect(bubble.contains(document.elementFromPoint(left + 20, top + 20))).toBe(false)
  })
  // Whoever has the screen read out gets back to the call all the same.
  await expect.element(screen.getByRole('dialog', { name: 'sheet' })).toBeVisible()
  expect(screen.getByRole('button', { name: /返回通话/ }).elements()).toEqual([bubble])
})

test('the bubble stands above the buttons at the foot of a page', async () => {
  const screen = await render(
    <>
      <div ref={bottomBar} style={{ position: 'fixed', inset: 'auto 0 0', display: 'flex', height: 60 }}>
        <button type="button">更多</button>
        <button type="button">同意</button>
      </div>
      <VoiceCallView {...running} {...report()} minimized />
    </>,
  )
  const bubble = screen.getByRole('button', { name: /返回通话/ }).element()
  // 60 px of bar and 16 px of room above it.
  await vi.waitFor(() => expect(innerHeight - bubble.getBoundingClientRect().bottom).toBeCloseTo(76, 0))
})

test('a video call shows its camera, and the words when one wants them', async () => {
  // Needs a browser that grants a camera, be it a simulated one.
  const stream = await navigator.mediaDevices.getUserMedia({ video: true })
  const onCameraFlip = vi.fn()
  const page = (camera: VoiceCallViewProps['camera']) => (
    <VoiceCallView {...running} {...report()} camera={camera} onCameraFlip={onCameraFlip} />
  )
  // There is no stream yet, so the text of the phase stands in for the picture.
  const screen = await render(page({ phase: 'opening', facing: 'user' }))
  await expect.element(screen.getByText('正在打开摄像头…')).toBeVisible()
  const flip = screen.getByRole('button', { name: '切换摄像头' })
  await expect.element(flip).toBeDisabled()
  await screen.rerender(page({ phase: 'on', facing: 'environment', stream }))
  const video = screen.getByLabelText('后置摄像头').element() as HTMLVideoElement
  // The width is 0 until the video has data, so this shows that the stream really reached the
  // element.
  await vi.waitFor(() => expect(video.videoWidth).toBeGreaterThan(0))
  await flip.click()
  expect(onCameraFlip).toHaveBeenCalledOnce()
  await screen.getByRole('button', { name: '展开转录稿' }).click()
  await expect.element(screen.getByRole('log')).toHaveTextContent('第 2 句')
  // Without a camera the same dialog goes on as a voice call, under its other name.
  await screen.rerender(page(undefined))
  await expect.element(screen.getByRole('dialog', { name: '语音通话 · 小满' })).toBeVisible()
  // The view just detaches the stream, so the test stops the tracks that it opened.
  for (const track of stream.getTracks()) track.stop()
})
