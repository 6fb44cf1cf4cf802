/*
 * Plays an iPad and checks where saved files land there, what a user without access to the photos
 * is told, and how large documents reach the system's previewer. The phone is set up before the
 * modules are loaded, and its options stay as a test leaves them, so the order of the tests
 * counts.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios', '?device=iPad')
const { saveToDevice } = await import('./saveToDevice.ts')
const { needsSystemPreview, showInSystemPreview } = await import('./systemPreview.ts')
const { stageToCache } = await import('./fileSource.ts')
const { isToastedSaveError } = await import('./photoSaveError.ts')

const blob = { kind: 'blob' as const, blob: new Blob(['hello']) }
const toast = () => expect.element(page.getByRole('status'))

test('documents go to the app’s folder, pictures among the photos', async () => {
  expect(await saveToDevice(blob, { name: 'a.pdf' })).toMatchObject({ where: 'downloads', ios: true })
  await toast().toHaveTextContent('已保存到「文件」› 我的 iPad › Pemberlo')
  expect(await saveToDevice(blob, { name: 'a.heic' })).toMatchObject({ where: 'album' })
  await toast().toHaveTextContent('已保存到「照片」')
})

// An error counts as toasted when the user has already seen it, so that callers don't tell it
// twice. With toast: false nothing is shown, and the error itself has to carry the way to the
// settings.
test('a user who has refused the photos is told once where to allow them', async () => {
  phone.setOption('photos', 'denied')
  const error = await saveToDevice(blob, { name: 'a.jpg' }).catch((error: unknown) => error)
  expect(isToastedSaveError(error)).toBe(true)
  const settings = page.getByRole('button', { name: '打开设置' }).element() as HTMLElement
  settings.click()
  await page.getByRole('button', { name: 'Back to the app' }).click()
  const quiet = await saveToDevice(blob, { name: 'a.jpg', toast: false }).catch((error: unknown) => error)
  expect(isToastedSaveError(quiet)).toBe(false)
  expect(String(quiet)).toContain('设置 › Pemberlo › 照片')
})

test('a document that is too large for the app shows in the phone’s own previewer, else it can be shared', async () => {
  const large = 200 * 1024 * 1024
  // At 200 MB the PDF, Word and sheet files qualify; text and archives are not among the kinds
  // that the system shows.
  expect(
    ['a.pdf', 'a.docx', 'a.xlsx', 'a.txt', 'a.zip'].map((name) => needsSystemPreview(name, large)),
  ).toEqual([true, true, true, false, false])
  expect(needsSystemPreview('a.pdf', 5)).toBe(false)
  const path = await stageToCache(blob, 'a.pdf')
  await showInSystemPreview(path)
  await expect.element(page.getByText('Opened in another app')).toBeVisible()
  await page.getByRole('button', { name: 'Back to the app' }).click()

  phone.setOption('viewer', 'none')
  // The expectation is attached before Cancel is pressed, so the rejection finds a handler when it
  // comes.
  const handed = expect(showInSystemPreview(path)).rejects.toThrow('已取消分享')
  await toast().toHaveTextContent('这个文件没法在 App 里预览')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await handed
})
