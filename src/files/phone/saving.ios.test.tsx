import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios', '?device=iPad')
const { saveToDevice } = await import('./saveToDevice.ts')
const { isToastedSaveError } = await import('./photoSaveError.ts')

const blob = { kind: 'blob' as const, blob: new Blob(['hello']) }
const toast = () => expect.element(page.getByRole('status'))

test('documents go to the app’s folder, pictures among the photos', async () => {
  expect(await saveToDevice(blob, { name: 'a.pdf' })).toMatchObject({ where: 'downloads', ios: true })
  await toast().toHaveTextContent('已保存到「文件」› 我的 iPad › Pemberlo')
  expect(await saveToDevice(blob, { name: 'a.heic' })).toMatchObject({ where: 'album' })
  await toast().toHaveTextContent('已保存到「照片」')
})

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
