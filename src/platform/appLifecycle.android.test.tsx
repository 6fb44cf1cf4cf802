/*
 * Plays an Android phone and sends its app events by hand, to check when `onAppActiveChange`
 * passes them on and when it holds them back.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android')
/**
 * Loaded dynamically because a static import would be evaluated before `playPhone` has run.
 */
const { onAppActiveChange } = await import('./appLifecycle.ts')

const show = (isActive: boolean) => phone.emit('App', 'appStateChange', { isActive })

function setVisible(visibilityState: 'hidden' | 'visible') {
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
}

test('whoever begins to follow the app hears its very next change', async () => {
  const first = vi.fn()
  onAppActiveChange(first)
  // The native listener is registered asynchronously, so the event is repeated until one gets
  // through.
  await vi.waitFor(() => {
    show(true)
    expect(first).toHaveBeenCalled()
  })

  const second = vi.fn()
  const stop = onAppActiveChange(second)
  show(false)
  expect(second.mock.calls).toEqual([[false]])
  stop()
  show(true)
  expect(second).toHaveBeenCalledOnce()
})

test('the return is told once, when the page is in sight: Android tells of it before that', async () => {
  const heard = vi.fn()
  const stop = onAppActiveChange(heard)
  setVisible('hidden')
  await vi.waitFor(() => {
    show(false)
    expect(heard).toHaveBeenCalledOnce()
  })
  show(true)
  expect(heard.mock.calls).toEqual([[false]])
  setVisible('visible')
  expect(heard.mock.calls).toEqual([[false], [true]])

  // The app leaves again while its return still waits for the page to be seen. That return is
  // called off, so showing the page adds only the `false`.
  setVisible('hidden')
  show(true)
  show(false)
  setVisible('visible')
  expect(heard.mock.calls).toEqual([[false], [true], [false]])
  stop()
})
