/*
 * Holds down the talk bar of three different fields and checks what becomes of a recording when
 * its speaker is led away or talks again too soon. The microphone is the browser's own, watched
 * through a wrapper, while the recorder and the time of day are replaced so that nothing has to be
 * waited for. `sent` and `kept` are shared by all fields and record where each voice note ended
 * up. The tests rely on running in order: the first ones expect that nothing has been sent so far.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ConversationCoordinator } from '#agent/chat/ConversationCoordinator.ts'
import { AssistantTalkField } from '#agent/chat/dock/AssistantTalkField.tsx'
import { VoiceNoteBar } from '#composer/result/VoiceNoteBar.tsx'
import { setLocale } from '#i18n/locale.ts'
import { ChatTalkField } from '#im/chat/composer/ChatTalkField.tsx'
import { ChatVoice } from '#im/chat/composer/ChatVoice.ts'
import { type Im, ImContext } from '#im/Im.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { PaneShown } from '#ui/layers/PaneShown.tsx'

setLocale('zh')
vi.spyOn(console, 'info').mockImplementation(() => {})
// Only a real finger can be held on to.
Element.prototype.setPointerCapture = () => {}

/**
 * The tracks of the current talk; their readyState tells whether the microphone is still open.
 */
const microphones: MediaStreamTrack[] = []
const { getUserMedia } = navigator.mediaDevices
navigator.mediaDevices.getUserMedia = async function (this: MediaDevices, wish) {
  // getUserMedia was taken off its object and needs it back as `this`, or the browser refuses the
  // call.
  const stream = await getUserMedia.call(this, wish)
  microphones.push(...stream.getTracks())
  return stream
}

/** Until then a recorder that was told to end hasn't got its sound together. */
let hearing = Promise.resolve()

/** It has heard something at once: on a busy machine the browser's own may need longer than a test talks. */
class QuickRecorder extends EventTarget {
  static isTypeSupported = () => true
  state = 'inactive'
  mimeType = 'audio/webm'

  start() {
    this.state = 'recording'
  }

  stop() {
    this.state = 'inactive'
    // Even when `hearing` is settled, the events come only after stop() has returned. The data
    // comes before the stop, as a real recorder has it.
    void hearing.then(() => {
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['a']) }))
      this.dispatchEvent(new Event('stop'))
    })
  }
}
vi.stubGlobal('MediaRecorder', QuickRecorder)

const nothing = () => {}
const sent = vi.fn()
const kept = vi.fn()
/**
 * Counted across the assistant and the chat, so no two notes share an id and the last test can
 * tell a second note from one sent twice.
 */
let ids = 0
const assistant = {
  isOpen: true,
  voice: { key: 'a', take: async () => kept() },
  sendVoiceDraft: async () => sent(ids++),
  notices: { screen: nothing },
} as unknown as ConversationCoordinator
const chat = new ChatVoice({
  key: 'chat',
  earlierKey: 'earlier',
  drafts: {
    keys: async () => [],
    load: async () => undefined,
    save: async () => kept(),
    remove: async () => {},
  },
  newId: () => String(ids++),
  send: async ({ id }) => {
    sent(id)
    return true
  },
})

const fields = {
  'an assistant': () => <AssistantTalkField chat={assistant} onBusy={nothing} />,
  'a chat': () => (
    <ImContext value={{ messaging: { notice: { showImNotice: nothing } } } as unknown as Im}>
      <ChatTalkField voice={chat} />
    </ImContext>
  ),
  'a discussion': () => <VoiceNoteBar busy={false} onSend={sent} onKeep={kept} onError={nothing} />,
}

/**
 * Found by its accessible name, which stays the same while the visible text changes between 按住 说话
 * and 松开 发送.
 */
const bar = page.getByRole('button', { name: '按住说话' })
const finger = (type: string) =>
  bar.query()?.dispatchEvent(new PointerEvent(type, { pointerId: 1, button: 0, clientY: 400, bubbles: true }))

/** By how much the time of day is ahead: nobody waits for the second that a recording needs at least. */
let ahead = 0
const { now } = Date
Date.now = () => now() + ahead

/** The finger is down, and somebody has talked for a while. */
async function talk() {
  await expect.element(bar).toHaveTextContent('按住 说话')
  // Emptied for each talk, so that the lists compared later hold exactly one microphone.
  microphones.length = 0
  // A press that comes before the bar is ready has no effect, so it is repeated until the text
  // changes.
  await vi.waitFor(() => {
    finger('pointerdown')
    expect(bar.element()).toHaveTextContent('松开 发送')
  })
  const said = () => {
    // Each look puts the clock a second ahead, so the display soon leaves 0:00 and the talk is
    // long enough to count.
    ahead += 1000
    return document.querySelector('[role=status]')?.textContent
  }
  await expect.poll(said).toMatch(/0:0[1-9]/)
}

function putAway(isAway: boolean) {
  Object.defineProperty(document, 'visibilityState', {
    value: isAway ? 'hidden' : 'visible',
    configurable: true,
  })
  document.dispatchEvent(new Event('visibilitychange'))
}

type Show = (chat: string, isShown?: boolean) => unknown

/**
 * `leave` is awaited, but the question is only raised and not waited for, as it has to stay up
 * while the test looks at the microphone.
 */
const waysOut: Record<string, readonly [leave: (show: Show) => unknown, comeBack: (show: Show) => unknown]> =
  {
    'another chat': [(show) => show('other'), nothing],
    'another tab': [(show) => show('one', false), (show) => show('one')],
    'the phone put away': [() => putAway(true), () => putAway(false)],
    'another window': [() => window.dispatchEvent(new Event('blur')), nothing],
    Back: [dispatchBack, nothing],
    'a question that comes up': [
      () => void confirmDialog({ title: '登录', message: '登录？', until: new AbortController().signal }),
      dispatchBack,
    ],
  }

// A test that fails while the page counts as hidden would otherwise leave it so for the next one.
afterEach(() => putAway(false))

test.each(Object.entries(fields))(
  'whoever talks to %s and is led away in any way is heard and sent no more, but what was said is kept',
  async (_, draw) => {
    // Another `chat` changes the key and mounts a new field; `isShown` alone keeps the field and
    // only tells it that its pane is hidden.
    const screen = (chat: string, isShown = true) => (
      <PaneShown value={isShown}>
        <div key={chat}>{draw()}</div>
      </PaneShown>
    )
    const { rerender } = await render(screen('one'))
    const show: Show = (chat, isShown) => rerender(screen(chat, isShown))
    for (const [way, [leave, comeBack]] of Object.entries(waysOut)) {
      kept.mockClear()
      await talk()
      expect(microphones.map(({ readyState }) => readyState)).toEqual(['live'])
      await leave(show)
      await expect
        .poll(() => microphones.map(({ readyState }) => readyState), { message: way })
        .toEqual(['ended'])
      // The finger lifts only after the way out, and this late release mustn't send what was
      // already put aside.
      finger('pointerup')
      await comeBack(show)
      await expect.element(bar).toHaveTextContent('按住 说话')
      // `sent` isn't cleared between the ways, so a note that slips out late still fails at the
      // next one.
      expect(sent, way).not.toHaveBeenCalled()
      await expect.poll(() => kept.mock.calls.length, { message: way }).toBe(1)
      // Brings back the first chat after 'another chat', whose own way back does nothing.
      await show('one')
    }
  },
)

test.each(['an assistant', 'a chat'] as const)(
  '%s is sent all that was said, also when somebody left the bar and talked again before the recorder was ready',
  async (name) => {
    sent.mockClear()
    let isReady = () => {}
    // Left open, this holds back the sound of the first recorder until isReady() is called, well
    // into the second talk.
    hearing = new Promise((resolve) => {
      isReady = resolve
    })
    const { rerender } = await render(fields[name]())
    await talk()
    finger('pointerup')
    // Takes the bar away altogether, so the first note has to be sent without the component that
    // recorded it.
    await rerender(<p>键盘</p>)
    await rerender(fields[name]())
    await talk()
    isReady()
    await expect.poll(() => sent.mock.calls.length).toBe(1)
    // The first note going out mustn't end the second talk, which is still being held.
    await expect.element(bar).toHaveTextContent('松开 发送')
    finger('pointerup')
    // Two different ids mean that both talks were sent, not one of them twice.
    await expect.poll(() => new Set(sent.mock.calls.flat()).size).toBe(2)
  },
)
