/*
 * Lets an iframe play a second window, with a lock and a channel of its own, and checks what this
 * window learns of its changes, its closing or its silence.
 */
import { expect, test, vi } from 'vitest'
import { locks } from './locks.ts'
import { windows } from './windows.ts'

test('a window hears when another one is closed, or has changed something', async () => {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const other = frame.contentWindow as Window & typeof globalThis
  // The promise never settles, so the lock stays held until the frame is removed.
  void other.navigator.locks.request('tovra-window|other', () => new Promise(() => {})).catch(() => {})
  await vi.waitFor(async () =>
    expect((await navigator.locks.query()).held?.map(({ name }) => name)).toContain('tovra-window|other'),
  )
  const heard = vi.fn()
  const closed = vi.fn()
  windows.onAnnounced(heard)
  void windows.whenClosed('other').then(closed)
  new other.BroadcastChannel('tovra-outbox').postMessage('other')
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  expect(closed).not.toHaveBeenCalled()
  expect(await locks.holdIfFree('tovra-window|other')).toBeUndefined()
  frame.remove()
  await vi.waitFor(() => expect(closed).toHaveBeenCalled())
  // Free again, since whenClosed lets go of the lock as soon as it gets it.
  expect(await locks.holdIfFree('tovra-window|other')).toBeDefined()
})

test('a window that sleeps doesn’t say that it is awake', async () => {
  expect(await windows.isAwake(windows.own)).toBe(true)
  vi.useFakeTimers()
  // Called under fake timers, so that its 2000 ms limit runs on them; nobody answers the knock.
  const isAwake = windows.isAwake('asleep')
  vi.advanceTimersByTime(2000)
  vi.useRealTimers()
  expect(await isAwake).toBe(false)
})
