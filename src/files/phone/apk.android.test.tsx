/*
 * Plays the app's own update on a simulated Android phone, from the download to the system's
 * installer, including a return from the background and a full disk.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'
import { Refusal } from '../../../sandbox/shell/page/plugin.ts'

const phone = playPhone('android')
/**
 * Imported only after the phone is set up, since static imports would run before `playPhone`.
 */
const { downloadAndInstallApk } = await import('./apk.ts')

const url = 'data:application/vnd.android.package-archive,package'

test('an update that was downloaded behind other apps is installed at the return, once for whoever asked', async () => {
  const progress = vi.fn()
  phone.putAway(true)
  const updates = [downloadAndInstallApk(url), downloadAndInstallApk(url, progress)]
  // The address carries the word "package", which is 7 bytes. Reaching 7 means the download is
  // through while the app is still out of sight.
  await expect.poll(() => progress.mock.lastCall?.[0]).toBe(7)
  phone.putAway(false)
  await page.getByRole('button', { name: 'Install', exact: true }).click()
  await Promise.all(updates)
  const done = () => phone.calls.filter(({ plugin }) => plugin === 'ApkInstaller').map(({ method }) => method)
  // Both callers waited for one shared update. Once it has settled it is forgotten, so the next
  // call downloads again.
  expect(done()).toEqual(['download', 'install'])
  await downloadAndInstallApk(url)
  expect(done()).toEqual(['download', 'install', 'download', 'install'])
})

test('an update for which the phone has no room says so', async () => {
  vi.spyOn(phone.disk, 'write').mockRejectedValueOnce(
    new Refusal('write failed: ENOSPC (No space left on device)'),
  )
  await expect(downloadAndInstallApk(url)).rejects.toThrow('手机存储空间不足,清理后再试')
})
