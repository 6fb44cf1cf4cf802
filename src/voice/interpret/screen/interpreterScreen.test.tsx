/*
 * Drives the screen in a browser to check what begins and ends a session: keys, taps, pointers and
 * lost focus. `open` renders it with a fake client, checks that live mode can't start, and moves
 * on to talk. The tests then play the service themselves: the second argument of `start` holds the
 * callbacks that report back, and the third holds the signal that is aborted on release.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { imAutoReadFlag } from '#shared/voice/readAloud.ts'
import { autoReadImMessage } from '../../speech/speaker.ts'
import { Interpreter } from '../Interpreter.ts'
import { readCapabilities } from '../service/capabilities.ts'
import type { InterpreterClient } from '../service/InterpreterClient.ts'
import { InterpreterScreen } from './InterpreterScreen.tsx'

agreeToAi()

const pairs = [
  { source: 'zh', target: 'en' },
  { source: 'en', target: 'zh' },
]

async function open() {
  setLocale('zh')
  // Resolving ends nothing: a session stays busy until the test calls `settled`.
  const start = vi.fn<InterpreterClient['start']>(async () => {})
  // Has only the members that these tests reach, hence the cast.
  const host = {
    capabilities: async () => readCapabilities({ pairs, price: '4' }, 'https://relay.example.org')!,
    onLinkRestored: () => () => {},
    start,
  } as unknown as InterpreterClient
  const screen = await render(
    <InterpreterScreen interpreter={new Interpreter(host)} closeLabel="返回" onClose={() => {}} />,
  )
  await expect.element(screen.getByText('当前节点暂不支持此模式')).toBeVisible()
  await expect.element(screen.getByRole('button', { name: '开始同传' })).toBeDisabled()
  await userEvent.click(screen.getByRole('radio', { name: '翻译机' }))
  const button = screen.getByRole('button', { name: '中文 · 按住说话' })
  await expect.element(button).toBeVisible()
  // Looks at the latest call each time it is asked, so it also serves a second session.
  const isReleased = () => start.mock.lastCall?.[2].release.aborted
  return { screen, start, button, isReleased }
}

test('a key begins one session, and letting go or losing the focus ends it', async () => {
  const { button, start, isReleased } = await open()
  ;(button.element() as HTMLElement).focus()
  // Holds the key down through three keydowns without letting go; the repeats must not begin more
  // sessions.
  await userEvent.keyboard('{Enter>3}')
  expect(start).toHaveBeenCalledTimes(1)
  expect(isReleased()).toBe(false)
  await userEvent.keyboard('{/Enter}')
  expect(isReleased()).toBe(true)
  // Disabled by `aria-disabled` alone, the button keeps its focus, so the space key below reaches
  // it without another `focus`.
  await expect.element(button).toHaveAttribute('aria-disabled')
  start.mock.lastCall![1].settled()
  await expect.element(button).not.toHaveAttribute('aria-disabled')
  // The space key stays down, so it is the blur caused by Tab that ends this session.
  await userEvent.keyboard('{ >}')
  expect(start).toHaveBeenCalledTimes(2)
  await userEvent.keyboard('{Tab}')
  expect(isReleased()).toBe(true)
})

test('who can’t hold a button begins with one tap and ends with another', async () => {
  const { button, start, isReleased } = await open()
  // A click made by script has a `detail` of 0 and no pointer events before it, as with assistive
  // technology.
  const tap = () => (button.element() as HTMLElement).click()
  tap()
  expect(isReleased()).toBe(false)
  await expect.element(button).toHaveTextContent('松开翻译')
  tap()
  expect(isReleased()).toBe(true)
  expect(start).toHaveBeenCalledTimes(1)
  start.mock.lastCall![1].settled()
  await expect.element(button).toHaveTextContent('按住说话')
})

test.each([
  ['a screen reader that taps as a mouse', { pointerType: 'mouse' }, false],
  ['a screen reader that taps as a tiny finger', { pointerType: 'touch', width: 0.33, height: 0.33 }, false],
  ['a mouse whose browser knows no pressure', { pointerType: 'mouse', detail: 1 }, true],
  ['a finger whose browser knows neither pressure nor size', { pointerType: 'touch' }, true],
])('a press and a click of %s', async (_, press, isReal) => {
  const { button, start, isReleased } = await open()
  // What a case leaves out takes the event's defaults: no pressure, a `detail` of 0, and a width
  // and height of 1. So the plain touch counts as a finger, while the mouse without a `detail`
  // counts as made up.
  for (const type of ['pointerdown', 'pointerup'])
    button.element().dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, ...press }))
  // After a real press this click must be ignored, and after a made-up one it must begin the
  // session. Either way there is one start, but only the real press has been released.
  button.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  expect(start).toHaveBeenCalledTimes(1)
  expect(isReleased()).toBe(isReal)
})

test('what comes in isn’t read to a stranger', async () => {
  // Reading aloud has to be on, or the silence would prove nothing; after unmounting, the same
  // message is read.
  imAutoReadFlag.set(true)
  const { screen } = await open()
  expect(autoReadImMessage('只给你')).toBeUndefined()
  await screen.unmount()
  expect(autoReadImMessage('只给你')).toBeDefined()
  // The flag is shared, so it is put back for other tests.
  imAutoReadFlag.set(false)
})

test('whoever leaves the window has stopped talking', async () => {
  const { button, start, isReleased } = await open()
  ;(button.element() as HTMLElement).click()
  // The event goes to the window alone, so the button's own `onBlur` plays no part.
  window.dispatchEvent(new Event('blur'))
  expect(isReleased()).toBe(true)
  expect(start).toHaveBeenCalledTimes(1)
})

test('nothing that was said before is heard while somebody talks', async () => {
  const { screen, button, start } = await open()
  const tap = () => (button.element() as HTMLElement).click()
  tap()
  // The first session gets a line and a sound before it settles, which leaves a turn that can be
  // replayed.
  const { audio, line, settled } = start.mock.lastCall![1]
  line({ id: '0', original: '你好', translation: 'Hello', final: true })
  audio(new Blob(['sound']))
  settled()
  const replay = screen.getByRole('button', { name: '重听译文' })
  await expect.element(replay).toBeEnabled()
  tap()
  await expect.element(replay).toBeDisabled()
})
