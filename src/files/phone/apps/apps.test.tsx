/*
 * Covers sending an installed app: picking it in the sheet, uploading it with progress, and naming
 * its file. The first two run against a simulated Android phone, while the names are plain text
 * work.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { closeWith } from '#ui/layers/Over.tsx'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('android', '')
/**
 * These modules load after the phone is in place, so that they find its plugins.
 */
const { InstalledAppPicker } = await import('./InstalledAppPicker.tsx')
const { uploadInstalledApk } = await import('./installedApps.ts')
const { apkFileName } = await import('../apk.ts')

test('an app is found by its package and sent, and the sheet closes first', async () => {
  // Both callbacks write to one list, which is what makes their order visible.
  const events: string[] = []
  await render(
    <InstalledAppPicker
      open
      onClose={closeWith(() => void events.push('close'))}
      onSend={({ packageName }) => events.push(packageName)}
    />,
  )
  await expect.element(page.getByRole('button', { name: '日历' })).toBeVisible()
  const search = page.getByPlaceholder('搜索应用名或包名…')
  await expect.element(search).toHaveFocus()
  await search.fill('nothing')
  await expect.element(page.getByText('没有匹配的应用')).toBeVisible()
  // "rl" are the first letters of rì lì, the reading of 日历. "weather" stands only in the package
  // name, so the two searches take different ways to a match.
  await search.fill('rl')
  await expect.element(page.getByRole('button', { name: '日历' })).toBeVisible()
  await search.fill('weather')
  await page.getByRole('button', { name: '天气' }).click()
  expect(events).toEqual(['close', 'org.example.weather'])
})

test('an upload hears of its own progress only, and a failure is its result', async () => {
  const progress = vi.fn()
  const upload = (packageName: string) =>
    uploadInstalledApk({
      packageName,
      name: 'a.apk',
      tag: 'mine',
      auth: { base: location.origin, token: 'x' },
      onProgress(loaded, total) {
        // Sends a stranger's progress each time the upload's own arrives. If the tag weren't
        // compared, additional entries would stand beside 0, 0.5 and 1.
        phone.emit('InstalledApps', 'uploadApkProgress', { tag: 'other', loaded: 1, total: 1 })
        progress(loaded / total)
      },
    })
  expect(await upload('org.example.notes')).toMatchObject({ ok: false })
  expect(progress.mock.calls).toEqual([[0], [0.5], [1]])
  expect(await upload('unknown')).toEqual({ ok: false, error: 'App not found' })
})

// In the first row the forbidden signs go and the two spaces become one. A label with nothing left
// gives way to the package, and that to "app". In the last row the cut at 60 leaves 59 letters and
// a dot, and the dot is then dropped, so trimming must come after cutting.
test.each([
  ['a/b:  "c"', 'org.x', 'ab c-org.x.apk'],
  ['?*', 'org.x', 'org.x.apk'],
  ['', '', 'app.apk'],
  ['长'.repeat(80), 'x', `${'长'.repeat(60)}-x.apk`],
  [`${'a'.repeat(59)}. b`, 'x', `${'a'.repeat(59)}-x.apk`],
])('the app %j is sent as a file', (label, packageName, name) =>
  expect(apkFileName(label, packageName)).toBe(name),
)
