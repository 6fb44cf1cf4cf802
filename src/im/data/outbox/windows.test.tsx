/*
 * Checks window signalling against real browser locks and channels, with an iframe as the second
 * window, and that kept files read back intact.
 */
import { expect, test, vi } from 'vitest'
import { keptFiles } from '../send/files/OutgoingFiles.ts'
import { windows } from './windows.ts'

test('a window hears when another one is closed, or has changed something', async () => {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const other = frame.contentWindow as Window & typeof globalThis
  // Requested through the frame's own navigator, so the lock belongs to the frame and goes when it
  // is removed; the promise never settles, so nothing else releases it.
  void other.navigator.locks.request('tovra-window|other', () => new Promise(() => {})).catch(() => {})
  // Locks are granted asynchronously. If whenClosed asked first, it would get the free lock and
  // settle too early.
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
  // Destroying the frame frees its lock, which lets the queued whenClosed request through.
  frame.remove()
  await vi.waitFor(() => expect(closed).toHaveBeenCalled())
})

test('an unsent file is still a file after a restart', async () => {
  await keptFiles.set('ann/1', new File(['sound'], '语音.webm', { type: 'audio/webm' }))
  await keptFiles.set('ann/2', { packageName: 'org.example.notes', name: 'Notes.apk' })
  const file = (await keptFiles.get('ann/1')) as File
  expect([file.name, file.type, await file.text()]).toEqual(['语音.webm', 'audio/webm', 'sound'])
  expect(await keptFiles.get('ann/2')).toEqual({ packageName: 'org.example.notes', name: 'Notes.apk' })
})
