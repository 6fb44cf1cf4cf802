/*
 * Checks on a played Android phone how the native vault loads when a secret can't be read: it is
 * left out, or read again once the page is visible. Both tests share one phone and what is stored
 * on it.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '')
/**
 * Imported only here because a static import would run before `playPhone`.
 */
const { nativeVault } = await import('./nativeVault.ts')

test('a secret that the phone can’t read any more leaves the others', async () => {
  await nativeVault.set('tovra.pw', 'secret')
  await nativeVault.set('tovra.token', 't')
  phone.setOption('unreadable', 'tovra.token')
  expect(await nativeVault.load()).toEqual({ 'tovra.pw': 'secret' })
})

test('what a locked phone refuses is read once the app is in sight', async () => {
  await nativeVault.set('tovra.token', 't')
  phone.setOption('unreadable', 'tovra.token')
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const loaded = nativeVault.load()
  const reads = () => phone.calls.filter(({ method }) => method === 'internalGetItem').length
  const before = reads()
  // Waits for a read after the call, so that the phone refuses before it is unlocked.
  await expect.poll(reads).toBeGreaterThan(before)
  phone.setOption('unreadable', '')
  visibility.mockReturnValue('visible')
  // The mocked state fires no event by itself.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(await loaded).toMatchObject({ 'tovra.token': 't' })
})
