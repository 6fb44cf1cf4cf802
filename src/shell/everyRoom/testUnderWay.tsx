/*
 * Describes what can be under way on a screen, such as a recording, a live picture or a finger
 * held down, and what should become of it when somebody leaves. An entry opens its screen, may
 * take some steps, begins the activity and names what is then held; look tells how to find that
 * out where microphones and cameras do not count. The finger is shared by the whole module: it
 * stays down after begin returns, and the next press lifts it. The page beside a screen can be
 * opened only once WideWindow has been drawn.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { expect } from 'vitest'
import { page } from 'vitest/browser'
import { AgentChatScreen } from '#agent/chat/AgentChatScreen.tsx'
import { BrowserTakeoverCard } from '#attention/takeover/BrowserTakeoverCard.tsx'
import { VoiceCallSession } from '#calls/ui/session/VoiceCallSession.tsx'
import { MobileVoiceCallProvider } from '#calls/ui/VoiceCallProvider.tsx'
import { SketchDialog } from '#composer/sketch/SketchDialog.tsx'
import { setComposerVoiceMode } from '#composer/talk/voiceMode.ts'
import { interpreterOf } from '#miniapps/interpreter/interpreterOf.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { BrowserViewerModal } from '#remote/browser/BrowserViewerModal.tsx'
import { dispatchBack } from '#ui/layers/back.ts'
import { LaterPageContext } from '#ui/layers/laterPages.ts'
import { InterpreterScreen } from '#voice/interpret/screen/InterpreterScreen.tsx'
import { button, isUsable, type Step, take } from './testControls.ts'
import { chatTab, nothing, type Opens } from './testRooms.tsx'
import type { Here } from './testScreenPhone.ts'

/** Leads away from a screen that stays open, and back to it. */
export type WayOut = readonly [leave: () => unknown, comeBack: () => unknown]

interface UnderWay {
  open: Opens
  steps?: readonly Step[]
  /** Begins it, with a finger on it where there is something to hold. */
  begin: () => unknown
  /** What it holds elsewhere; else the microphones and cameras that are on count. */
  look?: (here: Here) => Promise<readonly string[]> | readonly string[]
  /** All of that once it has begun. */
  on: readonly string[]
  /** What goes on all the same when somebody leaves in one of the ways. */
  stays?: Record<string, readonly string[]>
  /** What begins anew by itself when they come back. */
  goesOn?: readonly string[]
  /** It lies over all rooms, and closes when something leads to another one. */
  isAbove?: boolean
  /** Ways of its own. */
  ways?: Record<string, WayOut>
}

/**
 * The sandbox orders and the screens must name the same computer, or look would ask about one that
 * nobody is viewing.
 */
const device = 'pc-studio'

/**
 * Counts up with each press, so no two fingers share a pointerId.
 */
let fingers = 0
/**
 * Does nothing at first, so the first press has no finger to lift.
 */
let lift = () => {}

/** A finger comes down, and stays there until the next one does. */
function press(element: Element) {
  // The earlier finger goes up on its own element, with its own id, before the new one comes down.
  // Without this two fingers would be down at once.
  lift()
  const { height, left, top, width } = element.getBoundingClientRect()
  // The middle of the element: with left 10 and width 40, clientX is 30.
  const place = { clientX: left + width / 2, clientY: top + height / 2 }
  const touch = { pointerType: 'touch', isPrimary: true, pressure: 0.5, bubbles: true }
  const finger = { pointerId: ++fingers, ...touch, ...place }
  element.dispatchEvent(new PointerEvent('pointerdown', finger))
  // Keeps the pointerId and place of this press, because a release belongs to the press with the
  // same id.
  lift = () => element.dispatchEvent(new PointerEvent('pointerup', finger))
}

async function holdButton(name: string) {
  // A dispatched event does not wait for a button to be ready, as a click through the locator
  // does. The element is looked up anew at each turn, in case the screen has drawn another.
  await expect.poll(() => isUsable(button(name).element())).toBe(true)
  press(button(name).element())
}

/** Once the picture is live nothing else is under way. */
async function pressPage() {
  const picture = page.getByRole('img', { name: '浏览器实时画面' })
  await expect.element(picture).toBeVisible()
  // The picture keeps its name and role while its element changes, so the tag tells when it is
  // live. A finger put down earlier would land on the element that is about to go.
  await expect.poll(() => picture.element().tagName).toBe('DIV')
  press(picture.element())
}

/** What the browsers of the computer do for a phone, by the order that tells of them. */
const lookAt = (order: string) => async (here: Here) => {
  // The type of order promises a record of strings, but these orders answer with a list of pages,
  // hence the cast.
  const pages = (await here.order(order, { device })) as unknown as Record<string, unknown>[]
  // A page with isPressed and isLive set gives those two names. Two live pages give isLive twice,
  // so a leftover page shows as well.
  return pages.flatMap((page) => ['isPressed', 'isLive', 'isTaken'].filter((name) => page[name]))
}

/**
 * Set whenever WideWindow is drawn; before that there is nothing to call.
 */
let openBeside: (latest: number) => void

/** A window so wide that another page can stand beside the screen. */
function WideWindow({ children }: { children: ReactNode }) {
  const [latest, setLatest] = useState(0)
  // flushSync has the change drawn before the call returns, so whoever leaves by this way finds
  // the page beside the screen already there.
  openBeside = (latest) => flushSync(() => setLatest(latest))
  return <LaterPageContext value={latest}>{children}</LaterPageContext>
}

/** The conversation with the assistant. */
const assistant: Opens =
  ({ ctl }) =>
  () => (
    <MobileVoiceCallProvider ctl={ctl}>
      <AgentChatScreen ctl={ctl} host={device} id="workspace-main" world="workspace" onBack={nothing} />
    </MobileVoiceCallProvider>
  )

/**
 * Holds the minimized state itself, since the session only reports that it wants to shrink or to
 * come back. Without it the bubble would never appear.
 */
function Call({ ctl }: Here) {
  const [minimized, setMinimized] = useState(false)
  return (
    <VoiceCallSession
      ctl={ctl}
      host={device}
      sessionId="workspace-main"
      world="workspace"
      cwd=""
      history={[]}
      name="小满"
      voiceId=""
      video
      minimized={minimized}
      isAsked={false}
      onEarChange={nothing}
      onMinimize={() => setMinimized(true)}
      onRestore={() => setMinimized(false)}
      onEnd={nothing}
      onClose={nothing}
    />
  )
}

const microphone = ['audio']

export const underWay: Record<string, UnderWay> = {
  'the assistant’s browser': {
    open({ ctl }) {
      const scope = { world: 'workspace', sessionId: 'workspace-main' } as const
      const computer = computerOf(ctl, device)
      return (close) => (
        <WideWindow>
          <BrowserViewerModal scope={scope} computer={computer} hostLabel="Mac" close={close} />
        </WideWindow>
      )
    },
    begin: pressPage,
    look: lookAt('viewedPages'),
    on: ['isPressed', 'isLive'],
    goesOn: ['isLive'],
    ways: { 'a page beside it': [() => openBeside(1), () => openBeside(0)] },
  },
  'a browser that was taken over': {
    async open({ ctl, order }) {
      // A fresh id for each opening keeps the request apart from earlier ones. The sandbox and the
      // card get the same object, so both speak of the same takeover.
      const request = { id: crypto.randomUUID(), url: 'https://mail.example.org/signin', tabId: 'b-3' }
      const asked = { question: '请登录', options: [], browserTakeover: request }
      await order('ask', { device, kind: 'question', request: asked })
      const { command } = computerOf(ctl, device, 'workspace')
      const card = {
        host: device,
        hostLabel: 'Mac',
        isOnline: true,
        request,
        command,
        instructions: '请登录',
      }
      return () => (
        <BrowserTakeoverCard {...card} onCompleted={nothing} onHandled={nothing} onBack={nothing} />
      )
    },
    async begin() {
      // The takeover comes first, because the picture that pressPage waits for follows from it.
      await take(['接管电脑端浏览器'])
      await pressPage()
    },
    look: lookAt('takenPages'),
    on: ['isPressed', 'isTaken'],
    isAbove: true,
  },
  'a call with a camera': {
    open: (here) => () => <Call {...here} />,
    async begin() {
      await expect.element(button('切换摄像头')).toBeVisible()
      // The button to turn the camera on is there only while it is off; query gives null
      // otherwise, and the step is left out.
      if (button('打开摄像头').query()) await take(['打开摄像头'])
    },
    on: ['audio', 'video'],
    isAbove: true,
    stays: {
      'another window': ['audio', 'video'],
      'the phone put away': microphone,
      'its bubble': microphone,
    },
    ways: { 'its bubble': [dispatchBack, () => take([/^返回通话/])] },
  },
  'a voice message': {
    async open(here) {
      // Set before the tab is drawn, so that the chat opened by the step offers the button to
      // hold.
      setComposerVoiceMode('im', true)
      return chatTab(here)
    },
    steps: [/^徒步/],
    // Held rather than clicked: the finger is still down when this settles, so the recording goes
    // on.
    begin: () => holdButton('按住说话'),
    on: microphone,
    ways: { Back: [dispatchBack, nothing] },
  },
  'a recorded meeting': {
    open: assistant,
    steps: ['更多'],
    begin: () => take(['会议记录']),
    on: microphone,
    stays: { 'another window': microphone, 'the phone put away': microphone, 'another room': microphone },
  },
  'a live interpretation': {
    open:
      ({ ctl }) =>
      (close) => <InterpreterScreen interpreter={interpreterOf(ctl)} closeLabel="返回" onClose={close} />,
    begin: () => take(['开始同传']),
    on: microphone,
    stays: { 'another window': microphone },
  },
  'what somebody says to be interpreted': {
    open:
      ({ ctl }) =>
      (close) => <InterpreterScreen interpreter={interpreterOf(ctl)} closeLabel="返回" onClose={close} />,
    steps: ['翻译机'],
    // The screen is the same as for the live interpretation, but after its step this mode listens
    // only while the button is held.
    begin: () => holdButton('中文 · 按住说话'),
    on: microphone,
  },
  'a drawing': {
    open: () => (close) => <SketchDialog draftKey="lin|s" onConfirm={async () => {}} onClose={close} />,
    async begin() {
      await expect.element(page.getByRole('img', { name: '草稿画布' })).toBeVisible()
      press(page.getByRole('img', { name: '草稿画布' }).element())
    },
    look() {
      // The stroke is looked for on the second canvas of the document; if there is none, the
      // result is empty.
      const stroke = document.querySelectorAll('canvas')[1]
      const pixels = stroke?.getContext('2d')?.getImageData(0, 0, stroke.width, stroke.height).data
      // An untouched canvas holds only zeros and gives an empty list. A single black dot of 0, 0,
      // 0, 255 is enough for a stroke, because its opacity is not zero.
      return pixels?.some(Boolean) ? ['a stroke'] : []
    },
    on: ['a stroke'],
    stays: { 'another window': ['a stroke'], 'the phone put away': ['a stroke'] },
  },
}
