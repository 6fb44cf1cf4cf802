/*
 * Checks that a download whose share sheet is closed with Cancel on Android ends quietly instead
 * of with an error.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { systemClock } from '#platform/clock.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

playPhone('android')
/**
 * Loaded after `playPhone` has run; a static import would be evaluated before it.
 */
const { FileClient } = await import('./FileClient.ts')

test('to close the share sheet again is no trouble', async () => {
  const ctl = { account: '', username: 'ann', httpAuth: () => ({ base: 'https://relay.test', token: 't' }) }
  // The path has to begin with the file's own id and a question mark, or the client refuses it.
  const commentFile = async () => ({ url: '/app/im/file/f?ticket=1', name: 'a.txt' })
  const files = new FileClient({ ctl, isCurrent: () => true }, { commentFile }, systemClock)
  vi.spyOn(window, 'fetch').mockResolvedValueOnce(new Response('hello'))
  // Not awaited yet, as it can't settle before Cancel is pressed.
  const saving = files.download('r', 'c', { fileId: 'f', name: 'a.txt', size: 5 })
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(saving).resolves.toBeUndefined()
})
