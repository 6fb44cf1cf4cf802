/*
 * Renders small layouts in a real browser and checks what reaches the page: CSS custom properties
 * that tell heights, and scroll positions. The first three tests resize or remove a dock or a note
 * and read the properties from the root, from a page element or through computed padding. The last
 * two hand a scrolling thread and its composer to followComposerKeyboard, change a height by hand
 * and wait for the thread to be moved. The root element and the viewport are shared by the tests,
 * so what one leaves there the next one meets.
 */
import { useState } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AiNoteProbe, ComposerFooter } from './ComposerFooter.tsx'
import { useComposerUnderlay } from './composerUnderlay.ts'
import { followComposerKeyboard } from './followComposerKeyboard.ts'

const root = document.documentElement
/**
 * The first callback still runs before its frame is laid out and painted. Resolving in the second
 * one means that a whole frame has passed, resize observers included.
 */
const nextFrames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/**
 * The numbers add up to the expected underlay: the dock's height less the drawer, plus the 10 of
 * its margin. So 320 - 260 + 10 = 70, and with a height of 400 it is 150.
 */
function Chat({ height = 320, drawer = 260 }) {
  const dock = useComposerUnderlay(true)
  return (
    <div className="agent-chat">
      <div>
        <div className="chat-scale" style={{ paddingBottom: 'var(--chat-underlay)' }} />
      </div>
      <div className="agent-chat-dock" style={{ height, marginBottom: 10 }}>
        <div ref={dock} />
        <div className="im-sticker-drawer" style={{ height: drawer }} />
        <ComposerFooter>内容由 AI 生成</ComposerFooter>
      </div>
    </div>
  )
}

test('the thread reaches under the dock, a sticker drawer left out', async () => {
  const screen = await render(<Chat />)
  const underlay = () => getComputedStyle(screen.container.querySelector('.chat-scale')!).paddingBottom
  expect(underlay()).toBe('70px')
  // The footer's own height goes to the root element, not to the chat as the underlay does.
  expect(root.style.getPropertyValue('--nav-footer-height')).toBe('24px')
  await screen.rerender(<Chat height={400} />)
  await expect.poll(underlay).toBe('150px')
})

/**
 * Choosing takes the composer out of the tree and puts a new element in later, so the hook's ref
 * has to cope with losing its element and with getting another.
 */
function Selecting() {
  const [selecting, setSelecting] = useState(false)
  const dock = useComposerUnderlay()
  return (
    <div className="im-thread-page">
      <button type="button" onClick={() => setSelecting(!selecting)}>
        多选
      </button>
      {!selecting && <div ref={dock} className="im-composer" style={{ height: 52 }} />}
    </div>
  )
}

test('without a dock nothing reaches under it', async () => {
  const screen = await render(<Selecting />)
  // The style object is live: taken once, it still shows what is set or removed on the page
  // element later.
  const { style } = screen.container.querySelector<HTMLElement>('.im-thread-page')!
  expect(style.getPropertyValue('--chat-underlay')).toBe('52px')
  await screen.getByRole('button').click()
  await expect.poll(() => style.getPropertyValue('--chat-underlay')).toBe('')
  await screen.getByRole('button').click()
  await expect.poll(() => style.getPropertyValue('--chat-underlay')).toBe('52px')
})

test('the tab bar learns how high the note on AI stands, also when it wraps', async () => {
  await page.viewport(390, 844)
  const probe = (text: string) => (
    <AiNoteProbe>
      <span>{text}</span>
    </AiNoteProbe>
  )
  const noteHeight = () => root.style.getPropertyValue('--nav-note-height')
  const screen = await render(probe('内容由 AI 生成'))
  expect(noteHeight()).toBe('24px')
  // Planted by hand, and unlike 24 or 48, so that a write by the probe in the narrow viewport
  // would show. It has to survive the longer note.
  root.style.setProperty('--nav-footer-height', '30px')
  await screen.rerender(probe('replies are AI-generated '.repeat(6)))
  // Two lines of 24 each, as the repeated text no longer fits into one line at a width of 390.
  await expect.poll(noteHeight).toBe('48px')
  expect(root.style.getPropertyValue('--nav-footer-height')).toBe('30px')

  await page.viewport(700, 844)
  // The wider viewport is what takes the planted footer height away; the probe is still mounted
  // here.
  await expect.poll(() => root.style.getPropertyValue('--nav-footer-height')).toBe('')
  await screen.unmount()
  expect(noteHeight()).toBe('')
  // The viewport outlives the test, so the narrow one is put back for those that follow.
  await page.viewport(390, 844)
})

test('a thread keeps its tail in sight when its composer grows', async () => {
  const screen = await render(
    <div style={{ display: 'flex', flexDirection: 'column', height: 400 }}>
      <div data-testid="thread" style={{ flex: 1, overflowY: 'auto', overflowAnchor: 'none' }}>
        <div style={{ height: 2000 }} />
      </div>
      <textarea aria-label="发消息" style={{ height: 50 }} />
    </div>,
  )
  const container = screen.getByTestId('thread').element() as HTMLElement
  const composer = screen.getByLabelText('发消息').element() as HTMLElement
  // How many pixels are still hidden below the lower edge; 0 is the very end.
  const tail = () => container.scrollHeight - container.clientHeight - container.scrollTop
  // More than can be scrolled, so the browser stops at the end.
  container.scrollTop = 2000
  const stop = followComposerKeyboard({
    container,
    composer,
    shouldFollow: () => true,
    followTail: () => {
      container.scrollTop = container.scrollHeight
    },
  })
  // Whatever the start has set going gets two frames, so that the growth below comes as a change
  // of its own.
  await nextFrames()
  composer.style.height = '200px'
  // Read at once, before an observer can answer: the composer took 150 from the thread and the
  // scroll position stayed, so about 150 are hidden. Without this check the next one could pass
  // though nothing had moved.
  expect(tail()).toBeGreaterThan(100)
  await expect.poll(tail).toBeLessThan(1)
  stop()
})

test('a reader further up finds the same lines again after the drawer was open', async () => {
  const screen = await render(
    <div>
      <div data-testid="thread" style={{ height: 400, overflowY: 'auto', overflowAnchor: 'none' }}>
        <div style={{ height: 2000 }} />
      </div>
      <div data-testid="composer">
        <button type="button" data-opens-drawer>
          表情
        </button>
        <textarea aria-label="发消息" />
      </div>
    </div>,
  )
  const container = screen.getByTestId('thread').element() as HTMLElement
  const stop = followComposerKeyboard({
    container,
    composer: screen.getByTestId('composer').element() as HTMLElement,
    // Never at the tail, and followTail does nothing, so only holding the lower edge can bring the
    // expected positions.
    shouldFollow: () => false,
    followTail: () => {},
  })
  // A made-up event scrolls nothing by itself. It only announces the user's hand; the position is
  // set on the next line.
  container.dispatchEvent(new WheelEvent('wheel', { deltaY: -100 }))
  container.scrollTop = 600
  await nextFrames()
  await screen.getByRole('button', { name: '表情' }).click()
  container.style.height = '200px'
  // The lower edge stood at 600 + 400 = 1000. With a height of 200 it stays there when the top is
  // 1000 - 200 = 800.
  await expect.poll(() => container.scrollTop).toBe(800)
  await screen.getByLabelText('发消息').click()
  container.style.height = '400px'
  // The same sum backwards: 800 + 200 - 400 = 600, where the reader was.
  await expect.poll(() => container.scrollTop).toBe(600)
  stop()
})
