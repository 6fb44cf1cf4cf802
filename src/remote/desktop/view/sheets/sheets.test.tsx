/*
 * Renders the display and quality sheets against a hand-made desktop and checks which presses
 * reach it. The desktop has just the members these sheets use, with a snapshot that never changes,
 * so a press shows in the calls of the mock and not on the screen.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { initialRemoteDesktopSnapshot, type RemoteDesktopSnapshot } from '../../session/snapshot.ts'
import type { OpenDesktop } from '../OpenDesktop.ts'
import { DisplaySheet } from './DisplaySheet.tsx'
import { QualitySheet } from './QualitySheet.tsx'

setLocale('zh')

const displays = ['a', 'b'].map((id) => ({ id, name: id, width: 1280, height: 800, primary: id === 'a' }))
/**
 * Display 'a' is the one shown, and the tests press the other.
 */
const connected = { ...initialRemoteDesktopSnapshot, phase: 'connected', displays, displayId: 'a' } as const

// The third row differs from the second by its error alone: switchingDisplayId stays set after a
// failure, and the error is what frees the cards.
test.each<[string, Partial<RemoteDesktopSnapshot>, boolean]>([
  ['once it is connected', {}, true],
  ['while another one is on its way', { switchingDisplayId: 'b' }, false],
  ['after that has failed', { switchingDisplayId: 'b', displayError: '电脑暂时无法切换。' }, true],
  ['while the connection is gone', { phase: 'reconnecting' }, false],
])('a display can be chosen %s', async (_, change, canChoose) => {
  const view = { snapshot: { ...connected, ...change } }
  const chooseDisplay = vi.fn()
  const desktop = { subscribe: () => () => {}, snapshot: () => view, closeSheet() {}, chooseDisplay }
  const screen = await render(<DisplaySheet desktop={desktop as unknown as OpenDesktop} />)
  // The name of the button also takes in the size, so the pattern matches its beginning.
  const second = screen.getByRole('button', { name: /^b/ }).element() as HTMLButtonElement
  // The element's own click does nothing on a disabled button, whereas a click through the locator
  // would wait for it to become enabled.
  second.click()
  expect(chooseDisplay.mock.calls).toEqual(canChoose ? [['b']] : [])
})

test('the frame rate that shows can be chosen again, when nobody knows what became of it', async () => {
  // 30 still shows while 60 is on its way.
  const snapshot = { ...connected, frameRate: 30, supportsFrameRateSwitch: true, switchingFrameRate: 60 }
  const view = { snapshot }
  const chooseFrameRate = vi.fn()
  const desktop = { subscribe: () => () => {}, snapshot: () => view, closeSheet() {}, chooseFrameRate }
  const screen = await render(<QualitySheet desktop={desktop as unknown as OpenDesktop} />)
  // The press on 30, which is already selected, arrives by onAgain; the one on 60 by onChange.
  for (const name of ['30 fps', '60 fps']) (screen.getByLabelText(name).element() as HTMLElement).click()
  expect(chooseFrameRate.mock.calls).toEqual([[30], [60]])
})
