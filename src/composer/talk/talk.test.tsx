/*
 * Runs the bar with the real recorder hook in a browser, from pointer events to the finished
 * draft. The small composer wires the two together; helpers press, wait until sound has been
 * written and move the date. Because the date stands still otherwise, lengths of recordings are
 * exact however long the waiting takes. The tests also cover the countdown, the question for the
 * microphone, the disabled bar, the shared mode and the overlay's place.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useVoiceRecorder } from '#media/audio/recorder/useVoiceRecorder.ts'
import { maxVoiceRecordingMs, type VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import { announce } from '#ui/announce.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { HoldToTalkBar } from './HoldToTalkBar.tsx'
import { VoiceModeToggle } from './VoiceModeToggle.tsx'
import { useComposerVoiceMode } from './voiceMode.ts'

vi.mock('#ui/announce.ts', { spy: true })

// Only a real finger can be held on to.
Element.prototype.setPointerCapture = () => {}

// Only `pass` lets somebody talk for longer, however busy the machine is.
beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  // Just the date is faked: timers stay real, so ticks, polls and the recorder go on by
  // themselves.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => vi.useRealTimers()
})
const pass = (ms: number) => vi.advanceTimersByTime(ms)

const onDraft = vi.fn<(draft: VoiceDraft) => void>()
const onSend = vi.fn()

function Composer({ disabledLabel }: { disabledLabel?: string }) {
  const recorder = useVoiceRecorder({ onDraft })
  const { state, level, start, stop, cancel } = recorder
  return (
    <HoldToTalkBar
      recording={state === 'recording'}
      failed={state === 'error'}
      busy={state === 'stopping'}
      maxMs={maxVoiceRecordingMs}
      level={level}
      disabledLabel={disabledLabel}
      onStart={start}
      onSend={() => {
        onSend()
        stop()
      }}
      onCancel={cancel}
      onInterrupt={stop}
    />
  )
}

const bar = () => page.getByRole('button', { name: '按住说话' })
/**
 * Goes to the bar itself, with the same pointer id each time, so that the later events belong to
 * the press. The height of 400 is where a press begins.
 */
const pointer = (type: string, y = 400) =>
  bar()
    .element()
    .dispatchEvent(
      new PointerEvent(type, {
        pointerId: 1,
        isPrimary: true,
        button: 0,
        clientX: 50,
        clientY: y,
        bubbles: true,
      }),
    )
/** The recorder may still be busy with what was said before. */
const press = () =>
  expect
    .poll(() => {
      // Pressed again at each try until the hint appears; once the bar is held, another press
      // changes nothing.
      pointer('pointerdown')
      return page.getByText('手指上滑,取消发送').query()
    })
    .toBeVisible()
/**
 * The spy still lets the recorder start, and its contexts give the tests the recorder that was
 * made inside the hook.
 */
const record = vi.spyOn(MediaRecorder.prototype, 'start')
const talkForASecond = async () => {
  record.mockClear()
  await press()
  await expect.poll(() => record.mock.contexts.length).toBe(1)
  const [recorder] = record.mock.contexts as MediaRecorder[]
  // Waits for a first piece with something in it, so that a stop afterwards has sound to make a
  // draft of.
  await new Promise<void>((written) =>
    recorder!.addEventListener('dataavailable', ({ data }) => data.size > 0 && written()),
  )
  // Over the 1000 ms a recording needs, and shown as one second.
  pass(1200)
  await expect.element(page.getByText('0:01')).toBeVisible()
}

test('holding records, letting go sends, sliding up before drops', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  await render(<Composer />)
  await talkForASecond()
  pointer('pointerup')
  await expect.poll(() => onDraft.mock.calls.length).toBe(1)
  expect(onSend).toHaveBeenCalledOnce()

  await talkForASecond()
  // 100 above where it began, so past the 80 that drop a recording.
  pointer('pointermove', 300)
  await expect.element(page.getByText('松开 取消')).toBeVisible()
  pointer('pointerup', 300)

  await press()
  pointer('pointerup')
  // No time has passed on the faked date, so this is too short whether or not the recorder has
  // begun.
  expect(page.getByText('说话时间太短').query()).not.toBeNull()
  await expect.element(page.getByText('按住 说话')).toBeVisible()

  await talkForASecond()
  // The back action interrupts: the recording stops and becomes the second draft, but isn't sent.
  // The one dropped before it left no draft.
  expect(dispatchBack()).toBe(true)
  await expect.poll(() => onDraft.mock.calls.length).toBe(2)
  expect(onSend).toHaveBeenCalledOnce()
})

test('that the recording ends soon is said once, not into it at each second', async () => {
  await render(<Composer />)
  await talkForASecond()
  // With the 1200 from before, 5000 ms are left.
  pass(maxVoiceRecordingMs - 6200)
  await expect.element(page.getByText('5 秒后自动发送')).toHaveAttribute('aria-live', 'off')
  pass(1000)
  await expect.element(page.getByText('4 秒后自动发送')).toBeVisible()
  // The countdown has gone on to 4, yet just the first text was announced.
  expect(vi.mocked(announce).mock.calls).toEqual([['5 秒后自动发送']])
  pointer('pointercancel')
})

test('whoever is asked first whether the phone may listen reads afterwards that nothing was heard', async () => {
  const { mediaDevices } = navigator
  const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
  // Stands for the answer to the phone's question: the stream is asked for once this is called.
  let allow = () => {}
  const isAllowed = new Promise<void>((resolve) => (allow = resolve))
  const microphone = vi.spyOn(mediaDevices, 'getUserMedia')
  onTestFinished(() => void microphone.mockRestore())
  microphone.mockImplementationOnce((wish) => isAllowed.then(() => getUserMedia(wish)))
  await render(<Composer />)
  pointer('pointerdown')
  await expect.element(bar()).toHaveTextContent('松开 发送')
  // The window loses the focus while the recorder hasn't begun, as it does when the question comes
  // up.
  window.dispatchEvent(new Event('blur'))
  const word = page.getByText('没有录到声音')
  const behindTheQuestion = word.element()
  allow()
  window.dispatchEvent(new Event('focus'))
  // Another element means that the notice was shown anew after the focus came back, not left from
  // before.
  expect(word.element()).not.toBe(behindTheQuestion)
  const [track] = (await microphone.mock.results[0]!.value).getTracks()
  // The stream came after the press was over, so its track has to be ended, or the microphone
  // would stay on.
  await expect.poll(() => track?.readyState).toBe('ended')
  await expect.element(bar()).toHaveTextContent('按住 说话')
})

test('while nobody can talk the bar says why', async () => {
  await render(<Composer disabledLabel="发送中…" />)
  const button = page.getByRole('button', { name: '发送中…' })
  // The bar is marked by aria-disabled alone, so the event does reach its handler, which has to
  // refuse it.
  button.element().dispatchEvent(new PointerEvent('pointerdown', { pointerId: 1, bubbles: true }))
  await expect.element(button).toHaveTextContent('发送中…')
  expect(page.getByText('手指上滑,取消发送').elements()).toHaveLength(0)
})

function Toggle({ composer }: { composer: 'ai' | 'im' }) {
  const [voiceMode, setVoiceMode] = useComposerVoiceMode(composer)
  return <VoiceModeToggle voiceMode={voiceMode} onToggle={setVoiceMode} />
}

test('composers of one kind change their mode together', async () => {
  await render(
    <>
      <Toggle composer="ai" />
      <Toggle composer="ai" />
      <Toggle composer="im" />
    </>,
  )
  await page.getByRole('button', { name: '切换到语音' }).first().click()
  const backToKeyboard = page.getByRole('button', { name: '切换到键盘' })
  // Both of the first kind have changed by one click, and the third composer hasn't.
  expect(backToKeyboard.elements()).toHaveLength(2)
  // Its name says what it does; "pressed" besides would say that it was done.
  await expect.element(backToKeyboard.first()).not.toHaveAttribute('aria-pressed')
  expect(localStorage.getItem('tovra.composerVoiceMode.ai')).toBe('voice')
})

test.each(['im-thread-page', 'agent-chat'])('beside a list only the conversation fades: %s', async (name) => {
  await render(
    <div className={name} style={{ marginLeft: 120, width: 200, height: 300 }}>
      <Composer />
    </div>,
  )
  await press()
  const hint = page.getByText('手指上滑,取消发送').element()
  const { left, width } = hint.closest('[role=status]')!.getBoundingClientRect()
  // The overlay begins after the margin of 120 and is as wide as the conversation, not as the
  // window.
  expect([left, width]).toEqual([document.body.getBoundingClientRect().left + 120, 200])
  pointer('pointercancel')
})
